#pragma once

#include <context/IAppContext.h>
#include <framework/Commands.h>

// Runs the work of a command. The command is disabled meanwhile, so that a second press does nothing. Failures are
// logged, and shown to the user under the given title, unless the document was closed meanwhile. Cancellations are
// ignored. Returns whether the work succeeded.
Task<bool> runCommand(
    IAppContext& context, NotifyBase& owner, ICommand& command, QString failureTitle, std::function<Task<>()> work);

// Same as runCommand(), but without a command to disable, for work that may run several times at once.
Task<bool> runReportingErrors(
    IAppContext& context, NotifyBase& owner, QString failureTitle, std::function<Task<>()> work);

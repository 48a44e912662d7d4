#pragma once

#include <context/IAppContext.h>
#include <framework/Commands.h>

// Runs what a command of this owner started. The command is disabled meanwhile, so that a second press does nothing. A
// failure is logged, and told to the user under that title, unless the document was closed meanwhile; a cancellation is
// nobody's fault. True when all went well.
Task<bool> runCommand(
    IAppContext& context, NotifyBase& owner, ICommand& command, QString failureTitle, std::function<Task<>()> work);

// The same for what may run several times at once.
Task<bool> runTold(IAppContext& context, NotifyBase& owner, QString failureTitle, std::function<Task<>()> work);

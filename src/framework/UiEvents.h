#pragma once

#include <framework/Event.h>
#include <framework/Threads.h>

// Subscribes to an event that any thread can raise. The handler runs later on the UI thread, in the order of the
// events. Start and end the subscription on the UI thread. The handler is not called after the subscription has ended.
template <class... A>
Subscription subscribeOnUi(const Event<A...>& event, std::type_identity_t<std::function<void(A...)>> handler)
{
    const auto sharedHandler = std::make_shared<const std::function<void(A...)>>(std::move(handler));
    auto source = event.subscribe([weakHandler = std::weak_ptr(sharedHandler)](A... arguments) {
        postToUi([weakHandler, ... copies = std::decay_t<A>(arguments)] {
            if (const auto handler = weakHandler.lock())
                (*handler)(copies...);
        });
    });
    const auto sharedSource = std::make_shared<Subscription>(std::move(source));
    return Subscription([sharedHandler, sharedSource] { sharedSource->reset(); });
}

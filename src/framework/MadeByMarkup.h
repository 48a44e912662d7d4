#pragma once

// A class below NotifyBase that markup itself creates takes this in its constructor, as a default argument. The engine
// then knows already to whom the object belongs, and would lose what NotifyBase notes down about that.
struct MadeByMarkup {
    MadeByMarkup();
};

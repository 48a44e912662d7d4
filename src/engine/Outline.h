#pragma once

#include <engine/Page.h>

namespace rudu {

// A place in the document: a page and how it is shown.
class Destination {
public:
    enum class Fit { XYZ, Fit, FitH, FitV, FitR, FitB, FitBH, FitBV };

    Destination() = default;
    // `destination` is an array, a dictionary that holds one, or the name of one.
    explicit Destination(const Obj& destination);
    static Destination createXYZ(const Page& page, double left, double top, double zoom);
    static Destination createFit(const Page& page);

    bool isValid() const; // it leads to a page of this document
    Page page() const;
    Fit fit() const;
    Obj obj() const { return _array; } // the page, the kind of fit, and its numbers

private:
    Obj _array;
};

// What a bookmark or a link does. Only going to a place and opening an address are ever carried out by anyone.
class Action {
public:
    enum class Type { None, GoTo, Uri, Other };

    Action() = default;
    // `action` is an action's dictionary, or a bare destination.
    explicit Action(Obj action) : _action(std::move(action)) { }
    // The destination is entered under this name in the document's list, and the action leads to the name.
    static Action createGoTo(const QString& name, const Destination& destination);

    bool isValid() const { return type() != Type::None; }
    Type type() const;
    Destination destination() const;
    QString uri() const;
    Obj obj() const { return _action; }

private:
    Obj _action;
};

// One entry of the outline. A handle, like the page. The document lists them and adds new ones.
class Bookmark {
public:
    Bookmark() = default;
    explicit Bookmark(Obj dictionary) : _dictionary(std::move(dictionary)) { }

    bool isValid() const { return _dictionary.isDict(); }
    Obj obj() const { return _dictionary; }
    int number() const; // of its object in the file; 0 for one that stands inside another object
    bool hasChildren() const;

    QString title() const;
    void setTitle(const QString& title);
    void setColor(const Color& color);
    Action action() const;
    void setAction(const Action& action);
    void setTargetPage(const Page& page); // shown as the old one was; an invalid one: it leads nowhere

    void remove(); // with everything below it

    bool operator==(const Bookmark&) const = default;

private:
    Obj _dictionary;
};

} // namespace rudu

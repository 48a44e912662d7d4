#pragma once

#include <engine/Page.h>

namespace rudu {

// A destination: a page, and the part of it to display.
class Destination {
public:
    enum class Fit { XYZ, Fit, FitH, FitV, FitR, FitB, FitBH, FitBV };

    Destination() = default;
    // `destination` is an array, a dictionary that contains the array, or the name of a named destination.
    explicit Destination(const Obj& destination);
    static Destination createXYZ(const Page& page, double left, double top, double zoom);
    static Destination createFit(const Page& page);

    bool isValid() const { return page().number() > 0; } // leads to an existing page of the document
    Page page() const;
    Fit fit() const;
    Obj obj() const { return _array; } // array of page, fit type and its parameters

private:
    Obj _array;
};

// The action of a bookmark or link. Only GoTo and URI actions are supported.
class Action {
public:
    enum class Type { None, GoTo, Uri, Other };

    Action() = default;
    // `action` is an action dictionary or a plain destination.
    explicit Action(Obj action) : _action(std::move(action)) { }
    // Adds a named destination to the document, and returns an action that refers to it by name.
    static Action createGoTo(const QString& name, const Destination& destination);

    bool isValid() const { return type() != Type::None; }
    Type type() const;
    Destination destination() const;
    QString uri() const;
    Obj obj() const { return _action; }

private:
    Obj _action;
};

// An entry of the document outline. A handle: copies refer to the same entry. `PDFDoc` lists and adds entries.
class Bookmark {
public:
    Bookmark() = default;
    explicit Bookmark(Obj dictionary) : _dictionary(std::move(dictionary)) { }

    bool isValid() const { return _dictionary.isDict(); }
    Obj obj() const { return _dictionary; }
    int number() const { return _dictionary.number(); } // object number; 0 for direct objects
    bool hasChildren() const { return _dictionary.find("First").isDict(); }

    QString title() const { return _dictionary.find("Title").asText().value_or(QString()); }
    void setTitle(const QString& title) { _dictionary.put("Title", title); }
    void setColor(const Color& color) { _dictionary.put("C", std::vector{color.red, color.green, color.blue}); }
    Action action() const;
    void setAction(const Action& action);
    void setTargetPage(const Page& page); // keeps the fit type; an invalid page removes the target

    void remove(); // including its descendants

    bool operator==(const Bookmark&) const = default;

private:
    Obj _dictionary;
};

} // namespace rudu

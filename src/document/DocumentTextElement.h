#pragma once

#include <document/IPdfTextElement.h>

#include <vector>

// A node of a page's text tree: flows hold paragraphs, those lines, words and characters. Whoever builds the tree
// changes its nodes; once it is handed out, nobody does.
class DocumentTextElement : public virtual IPdfTextElement, public std::enable_shared_from_this<DocumentTextElement> {
public:
    using Ptr = std::shared_ptr<DocumentTextElement>;
    using Children = std::vector<std::shared_ptr<const DocumentTextElement>>;

    static Ptr createPage(std::shared_ptr<IPdfPage> page);
    // A node one level below the parent, which does not get it as a child yet.
    static Ptr createUnder(const Ptr& parent);
    static Ptr createCharacter(const Ptr& parent, const TextQuad2D& quad, char32_t value);
    // A word of one space that fills the gap between two others.
    static Ptr createSpace(const Ptr& parent, const DocumentTextElement& text1, const DocumentTextElement& text2);
    // A node outside the tree, around a selected part of it.
    static Ptr createPart(std::shared_ptr<IPdfPage> page, TextElementType type, Children children);

    PdfObjectType objectType() const final { return PdfObjectType::Text; }
    PdfObjectState objectState() const final { return PdfObjectState::Attached; }
    std::shared_ptr<IPdfPage> page() const final { return _page; }
    Rectangle2D bounds() const final { return _quad.bounds(); }
    int index() const final { return 0; }
    TextElementType type() const final { return _type; }
    TextQuad2D quad() const final { return _quad; }
    Point2D caretStart() const final;
    Point2D caretEnd() const final;
    QString toString() const final;

    std::shared_ptr<const IPdfTextElement> findElementAt(
        const Point2D& point, TextElementType granularity, double tolerance = 0.5) const final;
    std::shared_ptr<const IPdfTextElement> findNearestElement(
        const Point2D& point, TextElementType granularity, double tolerance = 0.5) const final;
    TextSelectionArgs createSelection(
        const Line2D& selectionLine, TextElementType mode, TextElementType granularity) const final;
    TextSelectionArgs selectSingle(const Line2D& selectionLine, TextElementType granularity) const final;
    bool isOpposing(const Line2D& selectionLine, bool asSingular) const final
    {
        return _quad.isOpposing(selectionLine, asSingular);
    }

    // None for a page and for parts.
    std::shared_ptr<const DocumentTextElement> parent() const { return _parent.lock(); }
    const Children& children() const { return _children; }
    void appendTo(QString& text) const;

    // The quad follows the children only when `updateBounds` is called.
    void addChild(std::shared_ptr<const DocumentTextElement> child) { _children.push_back(std::move(child)); }
    void setChildren(Children children) { _children = std::move(children); }
    void updateBounds();

private:
    DocumentTextElement(std::shared_ptr<IPdfPage> page, const Ptr& parent, TextElementType type);

    std::shared_ptr<IPdfPage> _page;
    std::weak_ptr<const DocumentTextElement> _parent;
    TextElementType _type;
    TextQuad2D _quad;
    char32_t _value = 0;
    Children _children;
};

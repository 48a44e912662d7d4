#pragma once

#include <document/IPdfTextElement.h>

#include <vector>

// Node of a page's text tree, whose levels are page, flow, paragraph, line, word and character. Nodes must only be
// changed while the tree is built, because several threads may read it afterwards.
class DocumentTextElement : public virtual IPdfTextElement, public std::enable_shared_from_this<DocumentTextElement> {
public:
    using Ptr = std::shared_ptr<DocumentTextElement>;
    using Children = std::vector<std::shared_ptr<const DocumentTextElement>>;

    static Ptr createPage(std::shared_ptr<IPdfPage> page);
    // Creates a node one level below the parent. Does not add it to the parent's children.
    static Ptr createUnder(const Ptr& parent);
    static Ptr createCharacter(const Ptr& parent, const TextQuad2D& quad, char32_t value);
    // Creates a word that consists of one space and fills the gap between `text1` and `text2`.
    static Ptr createSpace(const Ptr& parent, const DocumentTextElement& text1, const DocumentTextElement& text2);
    // Creates a node outside the tree, such as the selected part of a word.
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

    // Null for a page, and for nodes from `createPart`.
    std::shared_ptr<const DocumentTextElement> parent() const { return _parent.lock(); }
    const Children& children() const { return _children; }

    // These functions do not update the quad. Call `updateBounds` after changing the children.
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

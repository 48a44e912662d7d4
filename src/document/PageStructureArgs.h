#pragma once

#include <document/DocumentEnums.h>
#include <framework/Range.h>
#include <geometry/IVectorElement2D.h>
#include <geometry/PaperSize.h>

#include <QUuid>

// Arguments for changing the pages of a document. The event for the change (StructureChangedArgs) has the same id.

struct PagesAddArgs {
    QUuid id = QUuid::createUuid();
    quint32 startPage; // page number of the first new page
    quint32 newPageCount;
    PaperSize size;
    ColorComponents backgroundColor;
    std::vector<IVectorElement2D> backgroundPattern;

    PagesAddArgs(quint32 startPage, quint32 newPageCount, const PaperSize& size, ColorComponents backgroundColor,
        std::vector<IVectorElement2D> backgroundPattern = {});
    PagesAddArgs(quint32 startPage, quint32 newPageCount, const PaperSize& size, ColorComponents backgroundColor,
        PageOverlayMode backgroundPattern);
};

struct PagesDeleteArgs {
    QUuid id = QUuid::createUuid();
    std::vector<quint32> pageNumbers;

    explicit PagesDeleteArgs(std::vector<quint32> pages) : pageNumbers(std::move(pages)) { }
};

struct PagesDuplicateArgs {
    QUuid id = QUuid::createUuid();
    quint32 insertBeforePage; // all copies are inserted here
    std::vector<quint32> pageNumbers; // ascending

    PagesDuplicateArgs(std::vector<quint32> pageNumbers, quint32 insertBeforePage);
};

struct PagesReorderArgs {
    QUuid id = QUuid::createUuid();
    std::vector<quint32> pagesBefore; // consecutive page numbers
    std::vector<quint32> pagesAfter; // the same numbers in their new order
    Range<quint32> changedRange;

    PagesReorderArgs(std::vector<quint32> pagesBefore, std::vector<quint32> pagesAfter);
};

struct PagesRotateArgs {
    QUuid id = QUuid::createUuid();
    std::vector<quint32> pageNumbers;
    PageRotation byRotation;
    RotationDirection direction;

    PagesRotateArgs(std::vector<quint32> pageNumbers, PageRotation byRotation, RotationDirection direction)
        : pageNumbers(std::move(pageNumbers)), byRotation(byRotation), direction(direction)
    {
    }
};

// Arguments of the event for a change of the pages. Only the member that matches `action` is set.
struct StructureChangedArgs {
    QUuid id;
    DocStructureAction action = DocStructureAction::Add;
    std::optional<PagesRotateArgs> pagesRotateArgs;
    std::optional<PagesDeleteArgs> pagesDeleteArgs;
    std::optional<PagesDuplicateArgs> pagesDuplicateArgs;
    std::optional<PagesAddArgs> pagesAddArgs;
    std::optional<PagesReorderArgs> pagesReorderArgs;

    static StructureChangedArgs create(PagesAddArgs args);
    static StructureChangedArgs create(PagesDeleteArgs args);
    static StructureChangedArgs create(PagesDuplicateArgs args);
    static StructureChangedArgs create(PagesReorderArgs args);
    static StructureChangedArgs create(PagesRotateArgs args);
};

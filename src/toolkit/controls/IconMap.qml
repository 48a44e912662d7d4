pragma Singleton

import QtQuick

// Maps icon names to characters of the icon font, or to paths for icons that the font lacks. The paths are drawn on a
// square of 24 by 24 units with a round pen of 1.5 units, like the lines of the font. The comment after each character is
// its name in the font.
QtObject {
    readonly property var glyphs: ({
        // tools
        ToolPen: "\uf267", // pen-nib
        ToolEraser: "\uf159", // eraser
        ToolPan: "\uf1b8", // hand
        ToolArrowSelect: "\uf2ae", // selection
        ToolTextInsert: "\uf31f", // text-t
        ToolNote: "\uf22a", // note
        ToolArrow: "\uf063", // arrow-up-right
        ToolEllipse: "\uf0ec", // circle
        ToolLine: "\uf1f1", // line-segment
        ToolRectangle: "\uf29c", // rectangle
        ToolPolygon: "\uf283", // polygon
        ToolCalibrate: "\uf2a9", // ruler
        ToolLaserPen: "\uf207", // magic-wand
        ToolTextUnderline: "\uf320", // text-underline
        ToolTextStrikeout: "\uf31e", // text-strikethrough
        Undo: "\uf066", // arrow-u-up-left
        Redo: "\uf067", // arrow-u-up-right
        Camera: "\uf0b1", // camera
        Folder: "\uf186", // folder
        Bookmark: "\uf095", // bookmark-simple
        // values of a tool
        FontSize: "\uf310", // text-aa
        Opacity: "\uf14f", // drop-half
        // screens and pages of settings
        Info: "\uf1e0", // info
        Account: "\uf347", // user-circle
        Annotation: "\uf265", // pencil-line
        Copy: "\uf114", // copy
        Paste: "\uf0f8", // clipboard-text
        CreateNew: "\uf16d", // file-plus
        File: "\uf167", // file
        Help: "\uf293", // question
        History: "\uf0fc", // clock-counter-clockwise
        ViewAndLayout: "\uf097", // book-open
        More: "\uf145", // dots-three
        TouchAnnotation: "\uf1be", // hand-pointing
        PinfolioLogo: "\uf110", // compass
        Tour: "\uf110", // compass
        Settings: "\uf19c", // gear-six
        Favourites: "\uf2f3", // star
        SoftwareUpdate: "\uf045", // arrows-clockwise
        Recent: "\uf0f9", // clock
        // main menu
        Tabs: "\uf0b5", // cards
        Pages: "\uf2f0", // squares-four
        Options: "\uf146", // dots-three-circle
        Navigation: "\uf096", // bookmarks-simple
        Save: "\uf181", // floppy-disk
        SaveAs: "\uf182", // floppy-disk-back
        Fullscreen: "\uf118", // corners-out
        FullscreenLeave: "\uf117", // corners-in
        Pin: "\uf28d", // push-pin
        Unpin: "\uf290", // push-pin-slash
        // document
        Open: "\uf18c", // folder-open
        Print: "\uf288", // printer
        Share: "\uf2b6", // share-network
        Search: "\uf20a", // magnifying-glass
        Bookmarks: "\uf096", // bookmarks-simple
        Locked: "\uf205", // lock-simple
        Show: "\uf15b", // eye
        Hide: "\uf15e", // eye-slash
        Image: "\uf1dd", // image
        Filter: "\uf197", // funnel-simple
        FitPage: "\uf194", // frame-corners
        FitWidth: "\uf050", // arrows-out-line-horizontal
        FitHeight: "\uf051", // arrows-out-line-vertical
        FitAll: "\uf04e", // arrows-out
        KeepZoom: "\uf20a", // magnifying-glass
        // selection and lists
        Edit: "\uf266", // pencil-simple
        EditProperties: "\uf2cf", // sliders
        Duplicate: "\uf116", // copy-simple
        Comment: "\uf0e6", // chat-text
        Flatten: "\uf2f1", // stack
        Delete: "\uf334", // trash
        SwapSides: "\uf04d", // arrows-left-right
        Import: "\uf14c", // download-simple
        Export: "\uf345", // upload-simple
        // pages
        PageInsert: "\uf16d", // file-plus
        PageDelete: "\uf16b", // file-minus
        PageDuplicate: "\uf16e", // files
        RotateLeft: "\uf021", // arrow-counter-clockwise
        RotateRight: "\uf020", // arrow-clockwise
        Merge: "\uf04a", // arrows-in-line-horizontal
        // general
        Add: "\uf27f", // plus
        Remove: "\uf21a", // minus
        Close: "\uf36d", // x
        Done: "\uf0e7", // check
        Warning: "\uf35c", // warning
        Error: "\uf35d", // warning-circle
        Back: "\uf03b", // arrow-left
        ArrowLeft: "\uf0c3", // caret-left
        ArrowRight: "\uf0c4", // caret-right
        ArrowUp: "\uf0c5", // caret-up
        ArrowDown: "\uf0c2", // caret-down
        Clear: "\uf36e", // x-circle
        Branches: "\uf339", // tree-structure
        CurrentPlace: "\uf11d", // crosshair-simple
        InStep: "\uf1f6", // link-simple
    })

    readonly property var strokes: ({
        ToolTextHighlight: "M14.25 3.75 20.25 9.75 12.75 16.25 7.75 11.25ZM7.75 11.25 6.5 15 9 17.5 12.75 16.25M7.25 16.25 4 "
            + "20.25H8.25L9 17.5M12.5 20.25H20.25",
        ToolTextSelect: "M12 5.5V18.5M8.75 3.75C10.75 3.75 12 4.25 12 5.75 12 4.25 13.25 3.75 15.25 3.75M8.75 20.25C10.75 20.25 "
            + "12 19.75 12 18.25 12 19.75 13.25 20.25 15.25 20.25M10 12H14",
        ToolTextSquiggly: "M6.75 3.75V10A5.25 5.25 0 0 0 17.25 10V3.75M4.5 20C5.75 18 7 18 8.25 20S10.75 22 12 20 14.5 18 15.75 "
            + "20 18.25 22 19.5 20",
        ToolTextReviewRemove: "M3.75 7V4.5H15.75V7M9.75 4.5V18.75M7.5 18.75H12M15.25 14.75 20.25 19.75M20.25 14.75 15.25 19.75",
        ToolLineSelect: "M3.5 20.5 5.75 18.25M8.5 15.5 10.75 13.25M13.25 10.75 15.5 8.5M18.25 5.75 20.5 3.5M6.75 "
            + "10.5V6.75H10.5M17.25 13.5V17.25H13.5",
        ToolSignature: "M3.75 20.25H20.25M4 15.5C8 14.5 12 10 12 6.25 12 3.5 9.75 3.5 9 6 8.25 8.75 8.25 15.75 10.5 15.75 12.25 "
            + "15.75 12.75 12.25 14 12.25S14.75 15 16.25 15 18 13.75 20.25 13.75",
        ToolRectangleCloud: "M5 7A2.4 2.4 0 0 1 9.67 7 2.4 2.4 0 0 1 14.33 7 2.4 2.4 0 0 1 19 7 2.6 2.6 0 0 1 19 12 2.6 2.6 0 0 "
            + "1 19 17 2.4 2.4 0 0 1 14.33 17 2.4 2.4 0 0 1 9.67 17 2.4 2.4 0 0 1 5 17 2.6 2.6 0 0 1 5 12 2.6 2.6 0 0 1 5 7Z",
        ToolDistance: "M3.75 6.75V17.25M20.25 6.75V17.25M6.5 12H17.5M9.25 9.25 6.5 12 9.25 14.75M14.75 9.25 17.5 12 14.75 14.75",
        ToolAreaRectangle: "M3.75 5.75H20.25V18.25H3.75ZM3.75 12.5 10.5 5.75M5.75 18.25 18.25 5.75M13.5 18.25 20.25 11.5",
        ToolAreaPolygon: "M12 3.75 20.25 10 17.25 19.75H6.75L3.75 10ZM5.5 15.5 15 6M9.5 19.75 19 10.25",
        Stroke: "M3.75 5.25H20.25M3.75 10.25H20.25V11.5H3.75ZM3.75 16.5H20.25V19.25H3.75ZM3.75 17.9H20.25",
        Protractor: "M3 17.25A9 9 0 0 1 21 17.25ZM9 17.25A3 3 0 0 1 15 17.25M12 8.25V10.5M5.65 10.9 7.25 12.5M18.35 10.9 16.75 12.5",
        Expand: "M12 9.5 17 14H7ZM12 11 14.7 13.2H9.3ZM12 12V12.5",
        Changed: "M8.8 12A3.2 3.2 0 1 0 15.2 12 3.2 3.2 0 1 0 8.8 12ZM10.3 12A1.7 1.7 0 1 0 13.7 12 1.7 1.7 0 1 0 10.3 12ZM11.9 12H12.1",
        LoadingAnimation: "M12 3.5A8.5 8.5 0 1 1 3.5 12",
        Logo: "M20 4C11 4 6.5 9 6.5 17.5 15 17.5 20 13 20 4ZM4 20 14.5 9.5M10.5 13.5V9.5M10.5 13.5H14.5",
        LayoutSingle: "M6.75 3.75H17.25V20.25H6.75Z",
        LayoutSingleContinuous: "M7.25 3H16.75V10.5H7.25ZM7.25 13.5H16.75V21H7.25Z",
        LayoutDouble: "M3 5.75H21V18.25H3ZM12 5.75V18.25",
        LayoutDoubleContinuous: "M3.5 3H20.5V10.5H3.5ZM3.5 13.5H20.5V21H3.5ZM12 3V10.5M12 13.5V21",
        LayoutCover: "M12 5.75H21V18.25H12ZM8.75 5.75H7M4.25 5.75H3V7M3 10.5V13.5M3 17V18.25H4.25M7 18.25H8.75",
        LayoutCoverContinuous: "M12 3H20.5V10.5H12ZM3.5 13.5H20.5V21H3.5ZM12 13.5V21",
        PatternNotebookLarge: "M3.75 3.75H20.25V20.25H3.75ZM6.75 8H17.25M6.75 12H17.25M6.75 16H17.25",
        PatternNotebookGregg: "M3.75 3.75H20.25V20.25H3.75ZM12 3.75V20.25M3.75 9.25H20.25M3.75 14.75H20.25",
        PatternNotebookPitman: "M3.75 3.75H20.25V20.25H3.75ZM8 3.75V20.25M8 9.25H20.25M8 14.75H20.25",
        PatternGridSmall: "M3.75 3.75H20.25V20.25H3.75ZM7.05 3.75V20.25M3.75 7.05H20.25M10.35 3.75V20.25M3.75 10.35H20.25M13.65 "
            + "3.75V20.25M3.75 13.65H20.25M16.95 3.75V20.25M3.75 16.95H20.25",
        PatternGridMedium: "M3.75 3.75H20.25V20.25H3.75ZM7.88 3.75V20.25M3.75 7.88H20.25M12 3.75V20.25M3.75 12H20.25M16.12 "
            + "3.75V20.25M3.75 16.12H20.25",
        PatternGridLarge: "M3.75 3.75H20.25V20.25H3.75ZM9.25 3.75V20.25M3.75 9.25H20.25M14.75 3.75V20.25M3.75 14.75H20.25",
        PatternGridExtraLarge: "M3.75 3.75H20.25V20.25H3.75ZM12 3.75V20.25M3.75 12H20.25",
        PatternEngineer: "M3.75 3.75H20.25V20.25H3.75ZM7.5 3.75V20.25M3.75 7.5H20.25M12 7.5V20.25M16.25 7.5V20.25M7.5 "
            + "12H20.25M7.5 16.25H20.25",
        PatternIsometricLarge: "M3.75 3.75H20.25V20.25H3.75ZM14.22 3.75 20.25 7.23M3.75 7.24 20.25 16.76M3.75 16.77 9.78 "
            + "20.25M3.75 7.23 9.78 3.75M3.75 16.76 20.25 7.24M14.22 20.25 20.25 16.77",
        PatternIsometricMedium: "M3.75 3.75H20.25V20.25H3.75ZM16.76 3.75 20.25 5.76M7.24 3.75 20.25 11.26M3.75 7.24 20.25 "
            + "16.76M3.75 12.74 16.76 20.25M3.75 18.24 7.24 20.25M3.75 5.76 7.24 3.75M3.75 11.26 16.76 3.75M3.75 16.76 20.25 "
            + "7.24M7.24 20.25 20.25 12.74M16.76 20.25 20.25 18.24",
    })
}

#include <presentation/settings/TouchVM.h>

TouchVM::TouchVM(Presentation& presentation)
    : SettingsPage(presentation, QStringLiteral("Touch"), QStringLiteral("TouchAnnotation")),
      _doubleTapActions(_context.settings().doubleTapAction,
          textsOf(_context.translation(),
              {DoubleTapAction::None, DoubleTapAction::Menu, DoubleTapAction::Zoom, DoubleTapAction::Bookmark}))
{
}

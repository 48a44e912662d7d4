#pragma once

#include <framework/ViewModelBase.h>
#include <geometry/Angle.h>
#include <geometry/Rectangle2D.h>

// The protractor on the pages: two rulers and the angle between them. It keeps its position and its angle while it is
// hidden.
class IProtractor : public ViewModelBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Protractor)
    QML_UNCREATABLE("Belongs to the workspace.")
    Q_PROPERTY(ObservableReadOnlyBase* isProtactorActive READ isProtactorActiveInQml CONSTANT)
    OBSERVABLE(bool, isProtractorPrecise) // rotates in fine steps

public:
    Observable<Angle> protractorAngle; // counterclockwise; may exceed a full rotation
    Observable<Rectangle2D> protractorBounds; // empty before the protractor was shown

    virtual const ObservableReadOnly<IProtractor, bool>& isProtactorActive() const = 0;
    // Shows the protractor. Returns false if there is no document.
    Q_INVOKABLE virtual bool activateProtractor() = 0;
    Q_INVOKABLE virtual void deactivateProtractor() = 0;

    // Rotates the protractor by the given angle, or by a tenth of it in fine steps.
    void rotateBy(Angle rotation)
    {
        protractorAngle.set(protractorAngle.value() + rotation * (isProtractorPrecise.value() ? 0.1 : 1));
    }

private:
    ObservableReadOnlyBase* isProtactorActiveInQml() const
    {
        return const_cast<ObservableReadOnly<IProtractor, bool>*>(&isProtactorActive());
    }
};

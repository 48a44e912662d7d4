#pragma once

#include <framework/ViewModelBase.h>
#include <geometry/Angle.h>
#include <geometry/Rectangle2D.h>

// The protractor that lies on the pages: two rulers and the angle between them. It keeps its place and its angle while
// it is hidden.
class IProtractor : public ViewModelBase {
    Q_OBJECT
    QML_NAMED_ELEMENT(Protractor)
    QML_UNCREATABLE("Belongs to the workspace.")
    Q_PROPERTY(ObservableReadOnlyBase* isProtactorActive READ isProtactorActiveInMarkup CONSTANT)
    OBSERVABLE(bool, isProtractorPrecise) // it turns in fine steps

public:
    Observable<Angle> protractorAngle; // counter-clockwise; any number of turns
    Observable<Rectangle2D> protractorBounds; // where it lies; empty before it was shown

    virtual const ObservableReadOnly<IProtractor, bool>& isProtactorActive() const = 0;
    // False without a document that it could lie on.
    Q_INVOKABLE virtual bool activateProtractor() = 0;
    Q_INVOKABLE virtual void deactivateProtractor() = 0;

    // By the hand or the wheel. Fine steps are a tenth.
    void turn(Angle rotation)
    {
        protractorAngle.set(protractorAngle.value() + rotation * (isProtractorPrecise.value() ? 0.1 : 1));
    }

private:
    ObservableReadOnlyBase* isProtactorActiveInMarkup() const
    {
        return const_cast<ObservableReadOnly<IProtractor, bool>*>(&isProtactorActive());
    }
};

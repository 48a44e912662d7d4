#pragma once

#include <document/DataMeasure.h>
#include <presentation/dialogs/DialogViewModelBase.h>

// Asks for the scale of a drawing: which length on the page stands for which real one.
class ViewportFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(ViewportModal, ViewportForm)
    PROPERTY(QString, title, setTitle)
    PROPERTY(QString, viewportName, setViewportName, QStringLiteral("New Viewport"))
    Q_PROPERTY(QStringList fromUnits READ fromUnits CONSTANT)
    Q_PROPERTY(QStringList toUnits READ toUnits CONSTANT)
    Q_PROPERTY(QStringList precisionNames READ precisionNames CONSTANT)
    PROPERTY(int, selectedFromUnit, setSelectedFromUnit) // these are indexes
    PROPERTY(int, selectedToUnit, setSelectedToUnit)
    PROPERTY(int, selectedPrecision, setSelectedPrecision, 2)
    PROPERTY(double, fromValue, setFromValue, 1)
    PROPERTY(double, toValue, setToValue, 1)
    PROPERTY(bool, applyToDocument, setApplyToDocument)
    COMMAND(commandSubmit, [this] { submit(); }) // enabled while the form makes a scale

public:
    explicit ViewportFormViewModel(bool isMetricDefault);

    // The length that was drawn on the paper, told in whatever unit is chosen, until another number is typed.
    void setMeasured(Length length);
    // Begins with the real unit of a scale that somebody has set before; the paper's own says nothing.
    void setUnitOf(const IPdfMeasure& scale, double resolution);

    static QStringList fromUnits();
    static QStringList toUnits();
    static QList<double> precisions() { return {1, 0.1, 0.01, 0.001, 0.0001}; }
    static QStringList precisionNames();
    LengthUnit fromUnit() const;
    LengthUnit toUnit() const;
    std::shared_ptr<DataMeasure> createMeasure(double resolution) const; // for a page of that resolution

private:
    bool isValid() const;
    void showMeasured();

    Subscription _changed;
    std::optional<Length> _measured;
    double _shownMeasure = 0;
};

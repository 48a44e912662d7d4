#pragma once

#include <document/DataMeasure.h>
#include <presentation/dialogs/DialogViewModelBase.h>

// Asks for the scale of a drawing: a length on the page, and the real length that it represents.
class ViewportFormViewModel : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(ViewportModal, ViewportForm)
    PROPERTY(QString, title, setTitle)
    PROPERTY(QString, viewportName, setViewportName, QStringLiteral("New Viewport"))
    Q_PROPERTY(QStringList fromUnits READ fromUnits CONSTANT)
    Q_PROPERTY(QStringList toUnits READ toUnits CONSTANT)
    Q_PROPERTY(QStringList precisionNames READ precisionNames CONSTANT)
    PROPERTY(int, selectedFromUnit, setSelectedFromUnit) // this and the next two are indexes in the lists above
    PROPERTY(int, selectedToUnit, setSelectedToUnit)
    PROPERTY(int, selectedPrecision, setSelectedPrecision, 2)
    PROPERTY(double, fromValue, setFromValue, 1)
    PROPERTY(double, toValue, setToValue, 1)
    PROPERTY(bool, applyToDocument, setApplyToDocument)
    COMMAND(commandSubmit, [this] { submit(); }) // enabled while the values are valid

public:
    explicit ViewportFormViewModel(bool isMetricDefault);

    // Sets the length that the user has drawn on the page. Selecting another unit converts it, unless the user has
    // entered another number.
    void setMeasured(Length length);
    // Selects the real-world unit of an existing scale. Ignores a scale of 1:1, which measures the paper itself.
    void setUnitOf(const IPdfMeasure& scale, double resolution);

    static QStringList fromUnits();
    static QStringList toUnits();
    static QList<double> precisions() { return {1, 0.1, 0.01, 0.001, 0.0001}; }
    static QStringList precisionNames();
    LengthUnit fromUnit() const;
    LengthUnit toUnit() const;
    std::shared_ptr<DataMeasure> createMeasure(double resolution) const; // takes `IPdfPage::resolution`

private:
    bool isValid() const;
    void showMeasured();

    Subscription _changed;
    std::optional<Length> _measured;
    double _shownMeasure = 0;
};

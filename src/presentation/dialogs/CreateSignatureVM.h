#pragma once

#include <context/tools/Signature.h>
#include <presentation/dialogs/DialogViewModelBase.h>

// The form for drawing and naming a new signature. `SignatureSelectionViewModel` shows it in place of its list.
class CreateSignatureVM : public DialogViewModelBase {
    Q_OBJECT
    VIEW_MODEL(SignatureModal, CreateSignature)
    Q_PROPERTY(QString name READ name WRITE setName NOTIFY nameChanged)
    Q_PROPERTY(QString company READ company WRITE setCompany NOTIFY companyChanged)
    Q_PROPERTY(PathGeometry2D pathData READ pathData WRITE setPathData NOTIFY pathDataChanged) // stroke outlines
    PROPERTY(double, width, setWidth) // width and height of the drawing area
    PROPERTY(double, height, setHeight)
    COMMAND(commandSave, [this] { submit(); }, false) // enabled when the form is complete
    COMMAND(commandReset, [this] { reset(); })

public:
    const QString& name() const { return _name; }
    void setName(const QString& name);
    const QString& company() const { return _company; }
    void setCompany(const QString& company);
    PathGeometry2D pathData() const { return _pathData.value_or(PathGeometry2D()); }
    void setPathData(const PathGeometry2D& data);

    std::shared_ptr<Signature> extractSignature() const;

    Q_SIGNAL void nameChanged();
    Q_SIGNAL void companyChanged();
    Q_SIGNAL void pathDataChanged();

private:
    void reset();
    void checkForm();

    QString _name;
    QString _company;
    // Has no value before the first stroke, so that the signature cannot be saved. `reset` sets an empty drawing, which
    // can be saved.
    std::optional<PathGeometry2D> _pathData;
};

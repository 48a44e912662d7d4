#include <presentation/dialogs/CreateSignatureVM.h>

void CreateSignatureVM::setName(const QString& name)
{
    if (setProperty(_name, name, {"name"}))
        checkForm();
}

void CreateSignatureVM::setCompany(const QString& company)
{
    if (setProperty(_company, company, {"company"}))
        checkForm();
}

void CreateSignatureVM::setPathData(const PathGeometry2D& data)
{
    if (setProperty(_pathData, std::optional(data), {"pathData"}))
        checkForm();
}

void CreateSignatureVM::reset()
{
    setName({});
    setCompany({});
    setPathData({});
}

void CreateSignatureVM::checkForm()
{
    commandSave.setIsEnabled(
        !hasEnded() && !_name.trimmed().isEmpty() && !_company.trimmed().isEmpty() && _pathData.has_value());
}

std::shared_ptr<Signature> CreateSignatureVM::extractSignature() const
{
    const auto signature = std::make_shared<Signature>();
    signature->id = QUuid::createUuid();
    signature->name = _name;
    signature->company = _company;
    signature->path.stroke = ColorPalette::black;
    signature->path.strokeThickness = 1;
    signature->path.size = Dimensions(width(), height());
    signature->setDrawing(pathData());
    return signature;
}

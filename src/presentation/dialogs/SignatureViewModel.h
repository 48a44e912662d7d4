#pragma once

#include <context/tools/Signature.h>
#include <presentation/ViewType.h>

// A signature in the list of `SignatureSelectionViewModel`.
class SignatureViewModel : public ViewModelPartBase {
    Q_OBJECT
    VIEW_MODEL(SignatureModal, Signature)
    PROPERTY(QString, name, setName)
    PROPERTY(QString, company, setCompany)
    Q_PROPERTY(Path2D pathGeometry READ pathGeometry CONSTANT)

public:
    explicit SignatureViewModel(std::shared_ptr<Signature> data) : data(std::move(data))
    {
        setName(this->data->name);
        setCompany(this->data->company);
    }

    const std::shared_ptr<Signature> data;
    const Path2D& pathGeometry() const { return data->path; }
};

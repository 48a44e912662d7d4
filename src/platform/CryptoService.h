#pragma once

#include <QCryptographicHash>
#include <services/ICryptoService.h>

class CryptoService : public ICryptoService {
public:
    QByteArray computeHash(const QByteArray& buffer) override
    {
        return QCryptographicHash::hash(buffer, QCryptographicHash::Sha256);
    }
};

#pragma once

#include <QByteArray>

class ICryptoService {
public:
    virtual ~ICryptoService() = default;

    virtual QByteArray computeHash(const QByteArray& buffer) = 0; // SHA-256: 32 bytes
};

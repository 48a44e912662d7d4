#pragma once

#include <exception>
#include <QString>

// Base class of the program's exceptions. `message` describes the problem for the log. The messages of
// `InvalidOperationError` (except `ObjectDisposedError`), `StorageError` and `FormatError` are also shown to the user.
class Error : public std::exception {
public:
    explicit Error(QString message) : _message(std::move(message)), _utf8(_message.toUtf8()) { }

    const QString& message() const { return _message; }
    const char* what() const noexcept override { return _utf8.constData(); }

private:
    QString _message;
    QByteArray _utf8;
};

// Invalid argument. `name` is the name of the parameter, or empty.
class ArgumentError : public Error {
public:
    explicit ArgumentError(QString message, QString name = {}) : Error(std::move(message)), _name(std::move(name)) { }

    const QString& name() const { return _name; }

private:
    QString _name;
};

class MissingArgumentError : public ArgumentError {
public:
    explicit MissingArgumentError(QString name, QString message = QStringLiteral("Value cannot be null."))
        : ArgumentError(std::move(message), std::move(name))
    {
    }
};

class ArgumentOutOfRangeError : public ArgumentError {
public:
    explicit ArgumentOutOfRangeError(QString name, QString message, QString value = {})
        : ArgumentError(std::move(message), std::move(name)), _value(std::move(value))
    {
    }

    // Returns the invalid value as text. Empty if the check does not provide it.
    const QString& value() const { return _value; }

private:
    QString _value;
};

// The operation is not possible in the current state of the object.
class InvalidOperationError : public Error {
public:
    using Error::Error;
};

class ObjectDisposedError : public InvalidOperationError {
public:
    explicit ObjectDisposedError(QString objectName,
        QString message = QStringLiteral("Cannot perform this operation. Object is already disposed."))
        : InvalidOperationError(std::move(message)), _objectName(std::move(objectName))
    {
    }

    const QString& objectName() const { return _objectName; }

private:
    QString _objectName;
};

// The operation was canceled. This does not count as a failure: `reportFailure` ignores it.
class CanceledError : public Error {
public:
    CanceledError() : Error(QStringLiteral("The operation was canceled.")) { }
};

// A file, folder or device could not be used. Denied access has a type of its own, because it may be temporary.
class StorageError : public Error {
public:
    using Error::Error;
};

class NotFoundError : public StorageError {
public:
    using StorageError::StorageError;
};

class AccessDeniedError : public StorageError {
public:
    using StorageError::StorageError;
};

// Malformed text or data.
class FormatError : public Error {
public:
    using Error::Error;
};

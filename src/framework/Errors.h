#pragma once

#include <exception>
#include <QString>

// The kinds of failure that every room throws. `message` tells what happened: to whoever reads the log, and that of an
// `InvalidOperationError`, a `StorageError` or a `FormatError` to the user as well.
class Error : public std::exception {
public:
    explicit Error(QString message) : _message(std::move(message)), _utf8(_message.toUtf8()) { }

    const QString& message() const { return _message; }
    const char* what() const noexcept override { return _utf8.constData(); }

private:
    QString _message;
    QByteArray _utf8;
};

// An argument that cannot be used; `name` is the parameter's, or empty.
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

    // The offending value as text; empty when the check does not tell it.
    const QString& value() const { return _value; }

private:
    QString _value;
};

// The object is in no state to do this now.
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

// The operation was cancelled: an answer, not a fault. It is neither logged nor shown.
class CanceledError : public Error {
public:
    CanceledError() : Error(QStringLiteral("The operation was canceled.")) { }
};

// A file, folder or device refused. "Access refused" is told apart from "not there": the first may pass with time.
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

// Text or data that does not have the form it should have.
class FormatError : public Error {
public:
    using Error::Error;
};

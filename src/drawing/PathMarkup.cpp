#include <drawing/PathMarkup.h>

#include <cmath>

namespace {

class PathMarkupReader {
public:
    explicit PathMarkupReader(QStringView data) : _data(data) { }

    PathGeometry2D read()
    {
        skipSeparators();
        if (next() == u'F') {
            ++_position;
            _geometry.fillRule = readFlag() ? FillRule2D::Nonzero : FillRule2D::EvenOdd;
            skipSeparators();
        }
        if (!isAtEnd() && next().toUpper() != u'M')
            fail();
        while (!isAtEnd())
            readCommand();
        endFigure();
        return std::move(_geometry);
    }

private:
    [[noreturn]] void fail() const
    {
        throw FormatError(
            QStringLiteral("The path data cannot be read at character %1: %2").arg(_position + 1).arg(_data));
    }

    bool isAtEnd() const { return _position >= _data.size(); }
    QChar next() const { return isAtEnd() ? QChar() : _data[_position]; }
    void skipSeparators()
    {
        while (!isAtEnd() && (next().isSpace() || next() == u','))
            ++_position;
    }
    bool hasNumber() const { return next().isDigit() || next() == u'-' || next() == u'+' || next() == u'.'; }

    double readNumber()
    {
        skipSeparators();
        qsizetype end = _position;
        const auto skipSign = [&] { end += end < _data.size() && (_data[end] == u'-' || _data[end] == u'+'); };
        const auto skipDigits = [&] {
            while (end < _data.size() && _data[end].isDigit())
                ++end;
        };
        skipSign();
        skipDigits();
        if (end < _data.size() && _data[end] == u'.') {
            ++end;
            skipDigits();
        }
        if (end < _data.size() && _data[end].toUpper() == u'E') {
            ++end;
            skipSign();
            skipDigits();
        }
        bool isNumber = false;
        const double number = _data.mid(_position, end - _position).toDouble(&isNumber);
        if (!isNumber)
            fail();
        _position = end;
        return number;
    }

    // A flag is a single digit. The next number may follow without a separator.
    bool readFlag()
    {
        skipSeparators();
        if (next() != u'0' && next() != u'1')
            fail();
        return _data[_position++] == u'1';
    }

    Point2D readPoint()
    {
        const double x = readNumber();
        const double y = readNumber();
        return _isRelative ? _current + Point2D(x, y) : Point2D(x, y);
    }

    void readCommand()
    {
        const QChar command = next();
        const QChar kind = command.toUpper();
        _isRelative = command.isLower();
        ++_position;
        if (kind == u'Z') {
            _figure.isClosed = true;
            endFigure();
            _current = _figure.startPoint;
            skipSeparators();
            return;
        }
        if (kind == u'M') {
            endFigure();
            _current = readPoint();
            _figure.startPoint = _control = _current;
            skipSeparators();
            if (!hasNumber())
                return;
        }
        // Further numbers without a command letter repeat the command.
        do {
            readSegment(kind);
            skipSeparators();
        } while (hasNumber());
    }

    void readSegment(QChar kind)
    {
        const Point2D before = _current;
        // S and T mirror the last control point, but only after a curve of the same degree.
        const bool isSmooth = kind == u'S' ? _isAfterBezier : kind == u'T' && _isAfterQuadratic;
        const Point2D mirrored = isSmooth ? before * 2 - _control : before;
        _isAfterBezier = kind == u'C' || kind == u'S';
        _isAfterQuadratic = kind == u'Q' || kind == u'T';

        switch (kind.unicode()) {
        case u'M':
        case u'L':
            _figure.appendLine(_current = readPoint());
            return;
        case u'H':
            _current.x = readNumber() + (_isRelative ? before.x : 0);
            _figure.appendLine(_current);
            return;
        case u'V':
            _current.y = readNumber() + (_isRelative ? before.y : 0);
            _figure.appendLine(_current);
            return;
        case u'C':
        case u'S': {
            const Point2D first = kind == u'C' ? readPoint() : mirrored;
            _control = readPoint();
            const Point2D end = readPoint();
            _figure.appendBezier(_current = end, first, _control);
            return;
        }
        case u'Q':
        case u'T': {
            _control = kind == u'Q' ? readPoint() : mirrored;
            const Point2D end = readPoint();
            _figure.appendBezier(_current = end, _control);
            return;
        }
        case u'A': {
            const double radiusX = std::abs(readNumber());
            const double radiusY = std::abs(readNumber());
            const Angle angle = Angle::fromDegrees(readNumber());
            const bool isLarge = readFlag();
            const RotationDirection direction =
                readFlag() ? RotationDirection::Clockwise : RotationDirection::CounterClockwise;
            _figure.appendArc(_current = readPoint(), radiusX, radiusY, angle, direction, isLarge);
            return;
        }
        default:
            --_position;
            fail();
        }
    }

    // Without a move command, the next figure starts at the start point of the previous one.
    void endFigure()
    {
        const Point2D start = _figure.startPoint;
        _figure.isFilled = true;
        if (!_figure.segments.empty())
            _geometry.figures.push_back(std::move(_figure));
        _figure = PathFigure2D(start);
        _isAfterBezier = _isAfterQuadratic = false;
    }

    QStringView _data;
    qsizetype _position = 0;
    PathGeometry2D _geometry;
    PathFigure2D _figure;
    Point2D _current;
    Point2D _control;
    bool _isRelative = false;
    bool _isAfterBezier = false;
    bool _isAfterQuadratic = false;
};

} // namespace

PathGeometry2D parsePathMarkup(QStringView data)
{
    return PathMarkupReader(data).read();
}

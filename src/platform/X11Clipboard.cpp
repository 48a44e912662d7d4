#include <platform/X11Clipboard.h>

#include <cstdlib>
#include <memory>
#include <poll.h>
#include <xcb/xcb.h>

namespace {

constexpr int timeoutMs = 10'000; // maximum time to wait for the next event of the X server

struct Free {
    void operator()(void* reply) const { std::free(reply); }
};
template <class T> using Reply = std::unique_ptr<T, Free>;

// Separate X11 client, whose window receives the clipboard content as a property.
class Reader {
public:
    Reader()
    {
        const quint32 events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        if (const auto* const setup = xcb_get_setup(_connection.get()))
            xcb_create_window(_connection.get(), 0, _window, xcb_setup_roots_iterator(setup).data->root, 0, 0, 1, 1, 0,
                XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
    }

    QByteArray read(const QByteArray& mimeType)
    {
        xcb_convert_selection(
            _connection.get(), _window, atom("CLIPBOARD"), atom(mimeType), _property, XCB_CURRENT_TIME);
        const auto isAnswer = [](const xcb_generic_event_t& event) {
            return (event.response_type & 0x7F) == XCB_SELECTION_NOTIFY;
        };
        if (!waitFor(isAnswer))
            return {};
        const auto answer = takeProperty();
        if (!answer || answer->type != atom("INCR"))
            return contentOf(answer);

        // Large content is transferred in parts ("INCR" in the ICCCM). The owner of the clipboard sends the next part
        // when the last one was read and deleted. An empty part ends the transfer.
        const auto isPart = [](const xcb_generic_event_t& event) {
            return (event.response_type & 0x7F) == XCB_PROPERTY_NOTIFY
                && reinterpret_cast<const xcb_property_notify_event_t&>(event).state == XCB_PROPERTY_NEW_VALUE;
        };
        QByteArray whole;
        while (waitFor(isPart)) {
            const QByteArray part = contentOf(takeProperty());
            if (part.isEmpty())
                return whole;
            whole += part;
        }
        return {};
    }

private:
    using Property = Reply<xcb_get_property_reply_t>;

    xcb_atom_t atom(const QByteArray& name) const
    {
        const auto request = xcb_intern_atom(_connection.get(), 0, quint16(name.size()), name.constData());
        const Reply<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(_connection.get(), request, nullptr));
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    }
    Property takeProperty() const
    {
        constexpr quint32 all = 1 << 29; // in units of four bytes
        const auto request =
            xcb_get_property(_connection.get(), 1, _window, _property, XCB_GET_PROPERTY_TYPE_ANY, 0, all);
        return Property(xcb_get_property_reply(_connection.get(), request, nullptr));
    }
    static QByteArray contentOf(const Property& property)
    {
        return property ? QByteArray(static_cast<const char*>(xcb_get_property_value(property.get())),
                              xcb_get_property_value_length(property.get()))
                        : QByteArray();
    }
    // Returns false if the other program does not respond, or if the connection is lost.
    template <class F> bool waitFor(F isWanted) const
    {
        xcb_flush(_connection.get());
        while (!xcb_connection_has_error(_connection.get())) {
            if (const Reply<xcb_generic_event_t> event(xcb_poll_for_event(_connection.get())); event) {
                if (isWanted(*event))
                    return true;
                continue;
            }
            pollfd input{.fd = xcb_get_file_descriptor(_connection.get()), .events = POLLIN, .revents = 0};
            if (poll(&input, 1, timeoutMs) <= 0)
                return false;
        }
        return false;
    }

    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> _connection{
        xcb_connect(nullptr, nullptr), &xcb_disconnect};
    const xcb_window_t _window = xcb_generate_id(_connection.get());
    const xcb_atom_t _property = atom("QUILLMARK_CLIPBOARD");
};

} // namespace

QByteArray readX11Clipboard(const QByteArray& mimeType)
{
    return Reader().read(mimeType);
}

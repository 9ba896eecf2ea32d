using Engine;
using Tmds.DBus.Protocol;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>Shows notifications through the desktop's notification service, over the D-Bus session bus.</summary>
sealed class NotificationBus
{
    const string Service = "org.freedesktop.Notifications";
    const string ObjectPath = "/org/freedesktop/Notifications";
    static readonly TimeSpan timeout = TimeSpan.FromSeconds(5);

    /// <summary>
    /// The connection to the session bus, or null if there is no bus. It stays open, because some desktops remove a process's
    /// notifications when it disconnects.
    /// </summary>
    readonly DBusConnection? connection = DBusAddress.Session is { Length: > 0 } address
        ? new(new DBusConnectionOptions(address) { AutoConnect = true })
        : null;

    /// <summary>Returns whether a notification service is running or can be started by the bus.</summary>
    public async Task<bool> IsServiceAvailable()
    {
        if (connection is null)
            return false;
        try
        {
            return (await connection.ListServicesAsync().WaitAsync(timeout)).Contains(Service)
                || (await connection.ListActivatableServicesAsync().WaitAsync(timeout)).Contains(Service);
        }
        catch (Exception exception) when (exception is DBusExceptionBase or TimeoutException)
        {
            LogUtils.D($"The D-Bus session bus does not respond: {exception.Message}");
            return false;
        }
    }

    public async Task Show(ScheduledNotification notification)
    {
        // The notification was scheduled in a session with a bus.
        if (connection is null)
            return;
        try
        {
            string[] capabilities = await connection
                .CallMethodAsync(
                    CreateCall("GetCapabilities").CreateMessage(),
                    (message, _) => message.GetBodyReader().ReadArrayOfString()
                )
                .WaitAsync(timeout);
            string text = notification.subTitle == "" ? notification.body : $"{notification.subTitle}\n{notification.body}";
            if (capabilities.Contains("body-markup"))
                text = text.Replace("&", "&amp;").Replace("<", "&lt;").Replace(">", "&gt;");
            await connection.CallMethodAsync(CreateNotification(notification.title, text)).WaitAsync(timeout);
        }
        catch (Exception exception) when (exception is DBusExceptionBase or TimeoutException)
        {
            LogUtils.W($"Cannot show a notification: {exception.Message}");
        }
    }

    MessageWriter CreateCall(string member, string? signature = null)
    {
        MessageWriter writer = connection!.GetMessageWriter();
        writer.WriteMethodCallHeader(Service, ObjectPath, Service, member, signature);
        return writer;
    }

    MessageBuffer CreateNotification(string title, string text)
    {
        const uint NewNotification = 0;
        const int DefaultDuration = -1;
        MessageWriter writer = CreateCall("Notify", "susssasa{sv}i");
        writer.WriteString(Application.productName);
        writer.WriteUInt32(NewNotification);
        writer.WriteString(""); // no icon
        writer.WriteString(title);
        writer.WriteString(text);
        writer.WriteArray(Array.Empty<string>()); // no buttons
        writer.WriteDictionaryEnd(writer.WriteDictionaryStart());
        writer.WriteInt32(DefaultDuration);
        return writer.CreateMessage();
    }
}

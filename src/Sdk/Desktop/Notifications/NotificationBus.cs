using Engine;
using Tmds.DBus.Protocol;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>The program that shows notifications on this desktop. It is asked over the session's bus.</summary>
sealed class NotificationBus
{
    const string Service = "org.freedesktop.Notifications";
    const string ObjectPath = "/org/freedesktop/Notifications";
    static readonly TimeSpan patience = TimeSpan.FromSeconds(5);

    /// <summary>Stays open: some desktops take down what a program has shown when it leaves the bus.</summary>
    readonly DBusConnection? connection = DBusAddress.Session is { Length: > 0 } address
        ? new(new DBusConnectionOptions(address) { AutoConnect = true })
        : null;

    /// <summary>Whether there is such a program, or one that the bus can start.</summary>
    public async Task<bool> IsServed()
    {
        if (connection is null)
            return false;
        try
        {
            return (await connection.ListServicesAsync().WaitAsync(patience)).Contains(Service)
                || (await connection.ListActivatableServicesAsync().WaitAsync(patience)).Contains(Service);
        }
        catch (Exception fault) when (fault is DBusExceptionBase or TimeoutException)
        {
            LogUtils.D($"The session's bus does not answer: {fault.Message}");
            return false;
        }
    }

    public async Task Show(PlannedNotification notification)
    {
        // Planned when there was a bus.
        if (connection is null)
            return;
        try
        {
            string[] abilities = await connection
                .CallMethodAsync(
                    Call("GetCapabilities").CreateMessage(),
                    (message, _) => message.GetBodyReader().ReadArrayOfString()
                )
                .WaitAsync(patience);
            string text = notification.subTitle == "" ? notification.body : $"{notification.subTitle}\n{notification.body}";
            if (abilities.Contains("body-markup"))
                text = text.Replace("&", "&amp;").Replace("<", "&lt;").Replace(">", "&gt;");
            await connection.CallMethodAsync(Notify(notification.title, text)).WaitAsync(patience);
        }
        catch (Exception fault) when (fault is DBusExceptionBase or TimeoutException)
        {
            LogUtils.W($"A notification cannot be shown: {fault.Message}");
        }
    }

    MessageWriter Call(string member, string? signature = null)
    {
        MessageWriter writer = connection!.GetMessageWriter();
        writer.WriteMethodCallHeader(Service, ObjectPath, Service, member, signature);
        return writer;
    }

    MessageBuffer Notify(string title, string text)
    {
        const uint NewOne = 0;
        const int AsLongAsUsual = -1;
        MessageWriter writer = Call("Notify", "susssasa{sv}i");
        writer.WriteString(Application.productName);
        writer.WriteUInt32(NewOne);
        writer.WriteString(""); // no icon
        writer.WriteString(title);
        writer.WriteString(text);
        writer.WriteArray(Array.Empty<string>()); // no buttons
        writer.WriteDictionaryEnd(writer.WriteDictionaryStart());
        writer.WriteInt32(AsLongAsUsual);
        return writer.CreateMessage();
    }
}

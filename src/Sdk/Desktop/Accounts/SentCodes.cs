using System.Diagnostics;
using Engine;

namespace Sdk.Desktop;

/// <summary>
/// Codes that would come by e-mail or as a text message. Here they are shown on the terminal and, for whoever has none before him, as a
/// notification. Each is good for one use within ten minutes, and for a few wrong tries.
/// </summary>
sealed class SentCodes
{
    const int MostTries = 5;
    static readonly TimeSpan lifetime = TimeSpan.FromMinutes(10);

    readonly NotificationBus bus = new();
    readonly Dictionary<(string Address, int Purpose), Sent> sent = [];

    sealed class Sent(string code)
    {
        public readonly string Code = code;
        public readonly long Time = Stopwatch.GetTimestamp();
        public int Tries;
    }

    public SentCodes() => Show = ShowOnScreen;

    /// <summary>Shows an address its code.</summary>
    public Action<string, string> Show { get; set; }

    void ShowOnScreen(string address, string code)
    {
        string text = $"The code for {address} is {code}";
        Console.Out.WriteLine(text);
        Task.Run(async () =>
        {
            if (await bus.IsServed())
                await bus.Show(new() { title = Application.productName, body = text });
        });
    }

    public void Send(string address, int purpose)
    {
        var made = new Sent(RandomId.Digits(6));
        lock (sent)
            sent[(address, purpose)] = made;
        Show(address, made.Code);
    }

    /// <summary>Whether this is the code. If so it is used up.</summary>
    public bool Take(string address, int purpose, string code)
    {
        lock (sent)
        {
            if (!sent.TryGetValue((address, purpose), out Sent? known))
                return false;
            bool fits = known.Code == code && Stopwatch.GetElapsedTime(known.Time) < lifetime;
            if (fits || ++known.Tries >= MostTries)
                sent.Remove((address, purpose));
            return fits;
        }
    }
}

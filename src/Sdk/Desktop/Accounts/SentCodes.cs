using System.Diagnostics;
using Engine;
using Engine.UI;
using Logging;

namespace Sdk.Desktop;

/// <summary>
/// Codes that would come by e-mail or as a text message. Here they are shown on the screen, for a minute, and on the terminal. Each is good
/// for one use within ten minutes, and for a few wrong tries.
/// </summary>
sealed class SentCodes
{
    const int MostTries = 5;
    static readonly TimeSpan lifetime = TimeSpan.FromMinutes(10);
    static readonly TimeSpan shownFor = TimeSpan.FromMinutes(1);

    readonly Dictionary<(string Address, int Purpose), Sent> sent = [];
    readonly ScreenText screen = new(new(10f, 234f), new(420f, 48f));
    string shown = "";

    public SentCodes() => Show = ShowOnScreen;

    sealed class Sent(string code)
    {
        public readonly string Code = code;
        public readonly long Time = Stopwatch.GetTimestamp();
        public int Tries;
    }

    /// <summary>Shows an address its code. Is called on the main thread.</summary>
    public Action<string, string> Show { get; set; }

    void ShowOnScreen(string address, string code)
    {
        Console.Error.WriteLine($"{code} is the code for {Printable.Quote(address)}");
        screen.Show($"{code} is the code for {address}");
        shown = code;
        Task.Delay(shownFor).ContinueWith(_ => Hide(code));
    }

    void Hide(string code) =>
        MainThread.Post(() =>
        {
            if (shown == code)
                screen.Hide();
        });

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
            if (fits)
                Hide(code);
            return fits;
        }
    }
}

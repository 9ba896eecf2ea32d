using System.Diagnostics;
using Engine;
using Engine.UI;
using Logging;

namespace Sdk.Desktop;

/// <summary>
/// The confirmation codes for e-mail addresses and phone numbers. The desktop cannot send messages, so codes are shown on the
/// screen for one minute and on the terminal. A code can be used once within ten minutes, and is removed after several wrong
/// attempts.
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

    /// <summary>Gets or sets the function that shows the code for an address. It is called on the main thread.</summary>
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

    /// <summary>Returns whether a code is correct. A correct code is removed.</summary>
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

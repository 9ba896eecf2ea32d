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
sealed class ConfirmationCodes
{
    const int MaxAttempts = 5;
    static readonly TimeSpan lifetime = TimeSpan.FromMinutes(10);
    static readonly TimeSpan displayDuration = TimeSpan.FromMinutes(1);

    readonly Dictionary<(string Address, int Purpose), SentCode> codes = [];
    readonly ScreenOverlayText screenText = new(new(10f, 234f), new(420f, 48f));
    string shownCode = "";

    public ConfirmationCodes() => Show = ShowOnScreen;

    sealed class SentCode(string code)
    {
        public readonly string Code = code;
        public readonly long SentTime = Stopwatch.GetTimestamp();
        public int FailedAttempts;
    }

    /// <summary>Gets or sets the function that shows the code for an address. It is called on the main thread.</summary>
    public Action<string, string> Show { get; set; }

    void ShowOnScreen(string address, string code)
    {
        Console.Error.WriteLine($"{code} is the code for {Printable.Escape(address)}");
        screenText.Show($"{code} is the code for {address}");
        shownCode = code;
        Task.Delay(displayDuration).ContinueWith(_ => Hide(code));
    }

    void Hide(string code) =>
        MainThread.Post(() =>
        {
            if (shownCode == code)
                screenText.Hide();
        });

    public void Send(string address, int purpose)
    {
        var sentCode = new SentCode(RandomId.CreateDigits(6));
        lock (codes)
            codes[(address, purpose)] = sentCode;
        Show(address, sentCode.Code);
    }

    /// <summary>
    /// Returns whether a code is correct and not older than ten minutes. The stored code is removed when it was used, or after
    /// five wrong attempts.
    /// </summary>
    public bool TryUse(string address, int purpose, string code)
    {
        lock (codes)
        {
            if (!codes.TryGetValue((address, purpose), out SentCode? sentCode))
                return false;
            bool isCorrect = sentCode.Code == code && Stopwatch.GetElapsedTime(sentCode.SentTime) < lifetime;
            if (isCorrect || ++sentCode.FailedAttempts >= MaxAttempts)
                codes.Remove((address, purpose));
            if (isCorrect)
                Hide(code);
            return isCorrect;
        }
    }
}

using System.Globalization;

namespace Engine;

/// <summary>The most that the client takes of something whose amount others decide, such as "bytes of an answer from the web".</summary>
public sealed class Limit(long most, string what)
{
    public long Most => most;

    /// <summary>Throws an exception that names the limit if the amount lies beyond it, or below 0.</summary>
    public void Check(long amount)
    {
        if ((ulong)amount > (ulong)most)
            throw Refusal(amount);
    }

    /// <summary>For whoever counts what comes and does not know how much more there would be.</summary>
    public InvalidDataException Refusal() =>
        new(string.Create(CultureInfo.InvariantCulture, $"There are more than {most:N0} {what}."));

    InvalidDataException Refusal(long amount) =>
        new(string.Create(CultureInfo.InvariantCulture, $"{amount:N0} {what} are not possible: there may be 0 to {most:N0}."));
}

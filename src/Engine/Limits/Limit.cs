using System.Globalization;

namespace Engine;

/// <summary>
/// The maximum of an amount that scripts, files or other computers determine. The description of the amount, such as "bytes in a
/// web response", is used in error messages.
/// </summary>
public sealed class Limit(long most, string what)
{
    public long Most => most;

    /// <summary>Throws an exception that names the limit if the amount is negative or exceeds the limit.</summary>
    public void Check(long amount)
    {
        if ((ulong)amount > (ulong)most)
            throw Refusal(amount);
    }

    /// <summary>Creates the exception for callers that count received data and do not know the total amount.</summary>
    public InvalidDataException Refusal() =>
        new(string.Create(CultureInfo.InvariantCulture, $"There are more than {most:N0} {what}."));

    InvalidDataException Refusal(long amount) =>
        new(
            string.Create(
                CultureInfo.InvariantCulture,
                $"{amount:N0} {what} are not allowed. The number must be from 0 to {most:N0}."
            )
        );
}

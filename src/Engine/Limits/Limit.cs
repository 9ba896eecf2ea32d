using System.Globalization;

namespace Engine;

/// <summary>
/// The maximum of an amount that scripts, files or other computers determine. The description of the amount, such as "bytes in a
/// web response", is used in error messages.
/// </summary>
public sealed class Limit(long maximum, string description)
{
    public long Maximum => maximum;

    /// <summary>Throws an exception that names the limit if the amount is negative or exceeds the limit.</summary>
    public void Check(long amount)
    {
        if ((ulong)amount > (ulong)maximum)
            throw CreateException(amount);
    }

    /// <summary>Creates the exception for callers that count received data and do not know the total amount.</summary>
    public InvalidDataException CreateException() =>
        new(string.Create(CultureInfo.InvariantCulture, $"There are more than {maximum:N0} {description}."));

    InvalidDataException CreateException(long amount) =>
        new(
            string.Create(
                CultureInfo.InvariantCulture,
                $"{amount:N0} {description} are not allowed. The number must be from 0 to {maximum:N0}."
            )
        );
}

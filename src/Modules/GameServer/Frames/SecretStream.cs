using System.Security.Cryptography;

namespace Modules.GameServer.Frames;

/// <summary>
/// The encryption of one connection. Both sides first exchange public keys and then the headers of their streams; every
/// message after that belongs to its place in its stream.
/// </summary>
/// <param name="pinnedKey">The server's public key, where it is known beforehand; any other then ends the exchange.</param>
sealed class SecretStream(byte[]? pinnedKey)
{
    enum Stage
    {
        New,
        KeySent,
        HeaderSent,
        Established,
    }

    readonly byte[] publicKey = new byte[Sodium.KeySize];
    readonly byte[] secretKey = new byte[Sodium.KeySize];
    readonly byte[] receiveKey = new byte[Sodium.KeySize];
    Stage stage;
    Sodium.StreamState sending;
    Sodium.StreamState receiving;

    public bool IsEstablished => stage == Stage.Established;

    /// <summary>How many bytes the exchange needs from the server for its next step.</summary>
    public int Awaits => stage == Stage.KeySent ? Sodium.KeySize : Sodium.StreamHeaderSize;

    /// <summary>Makes the keys; the public one opens the exchange.</summary>
    public byte[] Start()
    {
        Sodium.MakeKeyPair(publicKey, secretKey);
        stage = Stage.KeySent;
        return publicKey;
    }

    /// <summary>
    /// Takes what the server sent for this step and makes the answer to it, which may be empty. False when the server offers
    /// what cannot be trusted.
    /// </summary>
    public bool TryAdvance(ReadOnlySpan<byte> received, out byte[] answer)
    {
        answer = [];
        if (stage == Stage.KeySent)
            return TryTakeKey(received, out answer);
        if (stage != Stage.HeaderSent || !Sodium.TryStartOpening(out receiving, received, receiveKey))
            return false;
        CryptographicOperations.ZeroMemory(receiveKey);
        stage = Stage.Established;
        return true;
    }

    bool TryTakeKey(ReadOnlySpan<byte> serverKey, out byte[] header)
    {
        header = new byte[Sodium.StreamHeaderSize];
        if (pinnedKey is not null && !serverKey.SequenceEqual(pinnedKey))
            return false;
        Span<byte> sendKey = stackalloc byte[Sodium.KeySize];
        if (!Sodium.TryDeriveKeys(receiveKey, sendKey, publicKey, secretKey, serverKey))
            return false;
        Sodium.StartSealing(out sending, header, sendKey);
        CryptographicOperations.ZeroMemory(secretKey);
        CryptographicOperations.ZeroMemory(sendKey);
        stage = Stage.HeaderSent;
        return true;
    }

    public void Seal(Span<byte> target, ReadOnlySpan<byte> message) => Sodium.Seal(ref sending, target, message);

    public bool TryOpen(Span<byte> target, ReadOnlySpan<byte> message) => Sodium.TryOpen(ref receiving, target, message);
}

using System.Security.Cryptography;

namespace Modules.GameServer.Frames;

/// <summary>
/// The encryption of a connection. Both sides first exchange their public keys and then the headers of their streams. After that,
/// the messages of a stream can be decrypted only in the order in which they were encrypted.
/// </summary>
/// <param name="pinnedKey">
/// The expected public key of the server, or null. The exchange fails if the server has another key.
/// </param>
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
    Sodium.StreamState sendState;
    Sodium.StreamState receiveState;

    public bool IsEstablished => stage == Stage.Established;

    /// <summary>Gets the number of bytes from the server that the next step of the exchange needs.</summary>
    public int RequiredBytes => stage == Stage.KeySent ? Sodium.KeySize : Sodium.StreamHeaderSize;

    /// <summary>Creates the keys. Returns the public key, which starts the exchange.</summary>
    public byte[] Start()
    {
        Sodium.CreateKeyPair(publicKey, secretKey);
        stage = Stage.KeySent;
        return publicKey;
    }

    /// <summary>
    /// Processes the bytes that the server sent for the current step of the exchange, and provides the response, which may be
    /// empty. Returns false if the server cannot be trusted.
    /// </summary>
    public bool TryAdvance(ReadOnlySpan<byte> received, out byte[] response)
    {
        response = [];
        if (stage == Stage.KeySent)
            return TryAcceptKey(received, out response);
        if (stage != Stage.HeaderSent || !Sodium.TryStartDecryption(out receiveState, received, receiveKey))
            return false;
        CryptographicOperations.ZeroMemory(receiveKey);
        stage = Stage.Established;
        return true;
    }

    bool TryAcceptKey(ReadOnlySpan<byte> serverKey, out byte[] header)
    {
        header = new byte[Sodium.StreamHeaderSize];
        if (pinnedKey is not null && !serverKey.SequenceEqual(pinnedKey))
            return false;
        Span<byte> sendKey = stackalloc byte[Sodium.KeySize];
        if (!Sodium.TryDeriveKeys(receiveKey, sendKey, publicKey, secretKey, serverKey))
            return false;
        Sodium.StartEncryption(out sendState, header, sendKey);
        CryptographicOperations.ZeroMemory(secretKey);
        CryptographicOperations.ZeroMemory(sendKey);
        stage = Stage.HeaderSent;
        return true;
    }

    public void Encrypt(Span<byte> target, ReadOnlySpan<byte> message) => Sodium.Encrypt(ref sendState, target, message);

    public bool TryDecrypt(Span<byte> target, ReadOnlySpan<byte> message) => Sodium.TryDecrypt(ref receiveState, target, message);
}

using System.Runtime.InteropServices;

namespace Modules.GameServer.Frames;

/// <summary>
/// The functions of libsodium that a connection needs: a key exchange, and a stream of encrypted messages in each direction.
/// </summary>
static unsafe class Sodium
{
    const string Library = "libsodium.so.23";

    public const int KeySize = 32;
    public const int StreamHeaderSize = 24;

    /// <summary>The number of bytes by which an encrypted message is longer than its content.</summary>
    public const int EncryptionOverhead = 17;

    static Sodium()
    {
        if (sodium_init() < 0)
            throw new InvalidOperationException("Cannot initialize libsodium.");
    }

    /// <summary>The key and the message counter of one direction.</summary>
    [StructLayout(LayoutKind.Sequential, Size = 52)]
    public struct StreamState;

    public static void CreateKeyPair(Span<byte> publicKey, Span<byte> secretKey)
    {
        fixed (
            byte* publicPointer = publicKey,
                secretPointer = secretKey
        )
            crypto_kx_keypair(publicPointer, secretPointer);
    }

    /// <summary>Derives the client's keys for both directions. Returns false if the server's public key is unsafe.</summary>
    public static bool TryDeriveKeys(
        Span<byte> receiveKey,
        Span<byte> sendKey,
        ReadOnlySpan<byte> publicKey,
        ReadOnlySpan<byte> secretKey,
        ReadOnlySpan<byte> serverKey
    )
    {
        fixed (
            byte* rx = receiveKey,
                tx = sendKey,
                publicPointer = publicKey,
                secretPointer = secretKey,
                serverPointer = serverKey
        )
            return crypto_kx_client_session_keys(rx, tx, publicPointer, secretPointer, serverPointer) == 0;
    }

    public static void StartEncryption(out StreamState state, Span<byte> header, ReadOnlySpan<byte> key)
    {
        fixed (StreamState* statePointer = &state)
        fixed (
            byte* headerPointer = header,
                keyPointer = key
        )
            crypto_secretstream_xchacha20poly1305_init_push(statePointer, headerPointer, keyPointer);
    }

    public static bool TryStartDecryption(out StreamState state, ReadOnlySpan<byte> header, ReadOnlySpan<byte> key)
    {
        fixed (StreamState* statePointer = &state)
        fixed (
            byte* headerPointer = header,
                keyPointer = key
        )
            return crypto_secretstream_xchacha20poly1305_init_pull(statePointer, headerPointer, keyPointer) == 0;
    }

    /// <summary>
    /// Encrypts a message. The target must be longer than the message by <see cref="EncryptionOverhead"/> bytes.
    /// </summary>
    public static void Encrypt(ref StreamState state, Span<byte> target, ReadOnlySpan<byte> message)
    {
        fixed (StreamState* statePointer = &state)
        fixed (
            byte* output = target,
                input = message
        )
            crypto_secretstream_xchacha20poly1305_push(statePointer, output, null, input, (ulong)message.Length, null, 0, 0);
    }

    /// <summary>
    /// Decrypts the next message of the stream. Returns false if the data has been changed or is another message.
    /// </summary>
    public static bool TryDecrypt(ref StreamState state, Span<byte> target, ReadOnlySpan<byte> message)
    {
        byte tag;
        fixed (StreamState* statePointer = &state)
        fixed (
            byte* output = target,
                input = message
        )
            return crypto_secretstream_xchacha20poly1305_pull(
                    statePointer,
                    output,
                    null,
                    &tag,
                    input,
                    (ulong)message.Length,
                    null,
                    0
                ) == 0;
    }

    [DllImport(Library)]
    static extern int sodium_init();

    [DllImport(Library)]
    static extern int crypto_kx_keypair(byte* publicKey, byte* secretKey);

    [DllImport(Library)]
    static extern int crypto_kx_client_session_keys(byte* rx, byte* tx, byte* publicKey, byte* secretKey, byte* serverKey);

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_init_push(StreamState* state, byte* header, byte* key);

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_init_pull(StreamState* state, byte* header, byte* key);

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_push(
        StreamState* state,
        byte* sealedMessage,
        ulong* sealedLength,
        byte* message,
        ulong length,
        byte* associated,
        ulong associatedLength,
        byte tag
    );

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_pull(
        StreamState* state,
        byte* message,
        ulong* length,
        byte* tag,
        byte* sealedMessage,
        ulong sealedLength,
        byte* associated,
        ulong associatedLength
    );
}

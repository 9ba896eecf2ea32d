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
    public const int SealSize = 17;

    static Sodium()
    {
        if (sodium_init() < 0)
            throw new InvalidOperationException("Cannot initialize libsodium.");
    }

    /// <summary>The key and the message counter of one direction.</summary>
    [StructLayout(LayoutKind.Sequential, Size = 52)]
    public struct StreamState;

    public static void MakeKeyPair(Span<byte> publicKey, Span<byte> secretKey)
    {
        fixed (
            byte* open = publicKey,
                secret = secretKey
        )
            crypto_kx_keypair(open, secret);
    }

    /// <summary>Derives the client's keys for both directions. Returns false if the server's public key is unsafe.</summary>
    public static bool TryDeriveKeys(
        Span<byte> receive,
        Span<byte> send,
        ReadOnlySpan<byte> publicKey,
        ReadOnlySpan<byte> secretKey,
        ReadOnlySpan<byte> serverKey
    )
    {
        fixed (
            byte* rx = receive,
                tx = send,
                open = publicKey,
                secret = secretKey,
                server = serverKey
        )
            return crypto_kx_client_session_keys(rx, tx, open, secret, server) == 0;
    }

    public static void StartSealing(out StreamState state, Span<byte> header, ReadOnlySpan<byte> key)
    {
        fixed (StreamState* target = &state)
        fixed (
            byte* written = header,
                secret = key
        )
            crypto_secretstream_xchacha20poly1305_init_push(target, written, secret);
    }

    public static bool TryStartOpening(out StreamState state, ReadOnlySpan<byte> header, ReadOnlySpan<byte> key)
    {
        fixed (StreamState* target = &state)
        fixed (
            byte* read = header,
                secret = key
        )
            return crypto_secretstream_xchacha20poly1305_init_pull(target, read, secret) == 0;
    }

    /// <summary>Encrypts a message. The target must be longer than the message by <see cref="SealSize"/> bytes.</summary>
    public static void Seal(ref StreamState state, Span<byte> target, ReadOnlySpan<byte> message)
    {
        fixed (StreamState* stream = &state)
        fixed (
            byte* output = target,
                input = message
        )
            crypto_secretstream_xchacha20poly1305_push(stream, output, null, input, (ulong)message.Length, null, 0, 0);
    }

    /// <summary>
    /// Decrypts the next message of the stream. Returns false if the data has been changed or is another message.
    /// </summary>
    public static bool TryOpen(ref StreamState state, Span<byte> target, ReadOnlySpan<byte> message)
    {
        byte tag;
        fixed (StreamState* stream = &state)
        fixed (
            byte* output = target,
                input = message
        )
            return crypto_secretstream_xchacha20poly1305_pull(stream, output, null, &tag, input, (ulong)message.Length, null, 0)
                == 0;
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

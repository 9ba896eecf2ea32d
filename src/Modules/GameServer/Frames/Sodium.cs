using System.Runtime.InteropServices;

namespace Modules.GameServer.Frames;

/// <summary>The few calls of libsodium that a connection needs: a key exchange, and a stream of sealed messages each way.</summary>
static unsafe class Sodium
{
    const string Library = "libsodium.so.23";

    public const int KeySize = 32;
    public const int StreamHeaderSize = 24;

    /// <summary>What a sealed message is longer than its content.</summary>
    public const int SealSize = 17;

    static Sodium()
    {
        if (sodium_init() < 0)
            throw new InvalidOperationException("libsodium cannot start.");
    }

    /// <summary>One direction's secrets and its count of messages.</summary>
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

    /// <summary>Derives a client's keys for both directions; false for a public key that no honest server has.</summary>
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

    /// <summary>Seals a message into so many bytes more.</summary>
    public static void Seal(ref StreamState state, Span<byte> target, ReadOnlySpan<byte> message)
    {
        fixed (StreamState* stream = &state)
        fixed (
            byte* output = target,
                input = message
        )
            crypto_secretstream_xchacha20poly1305_push(stream, output, null, input, (ulong)message.Length, null, 0, 0);
    }

    /// <summary>Opens the stream's next message; false when it is not that, or not as it was sent.</summary>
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

/*
 * Wraps libsodium's key exchange and secret streams for one client. AcceptKey comes first: it
 * derives both session keys and starts the sending stream, after which Encrypt can be used.
 * AcceptHeader then starts the receiving stream, which Decrypt needs. Both states advance with
 * each message, so messages must be decrypted once each and in the order of their encryption.
 */
using System.Runtime.InteropServices;

namespace GameServer;

/// <summary>The server's side of the key exchange and of the two encrypted streams.</summary>
sealed class Encryption
{
    const string Library = "libsodium.so.23";

    readonly byte[] secretKey;
    /// <summary>
    /// This key is kept because the client's header arrives after its public key. The sending key
    /// is used at once and stays local.
    /// </summary>
    readonly byte[] receiveKey = new byte[32];
    /// <summary>
    /// libsodium's stream state takes 52 bytes, which the native functions update in place.
    /// </summary>
    readonly byte[] sendState = new byte[52];
    readonly byte[] receiveState = new byte[52];

    public Encryption((byte[] Public, byte[] Secret) keys) => (PublicKey, secretKey) = keys;

    public byte[] PublicKey { get; }

    public static (byte[] Public, byte[] Secret) CreateKeys()
    {
        // This has to run before other libsodium functions. A repeated call returns 1, which Check
        // would treat as an error.
        sodium_init();
        byte[] publicKey = new byte[32];
        byte[] secret = new byte[32];
        crypto_kx_keypair(publicKey, secret);
        return (publicKey, secret);
    }

    /// <summary>Processes the client's public key and returns the header of the server's stream.</summary>
    public byte[] AcceptKey(byte[] clientKey)
    {
        byte[] sendKey = new byte[32];
        byte[] header = new byte[24];
        Check(crypto_kx_server_session_keys(receiveKey, sendKey, PublicKey, secretKey, clientKey));
        Check(crypto_secretstream_xchacha20poly1305_init_push(sendState, header, sendKey));
        return header;
    }

    public void AcceptHeader(byte[] header) =>
        Check(crypto_secretstream_xchacha20poly1305_init_pull(receiveState, header, receiveKey));

    public byte[] Encrypt(byte[] message)
    {
        // Each message grows by 17 bytes, an encrypted tag and a 16-byte authentication code, so
        // an empty message becomes 17 bytes long.
        byte[] output = new byte[message.Length + 17];
        // The zeros mean that no output length is wanted, that there is no associated data, and
        // that the message has the ordinary tag.
        Check(crypto_secretstream_xchacha20poly1305_push(sendState, output, 0, message, (ulong)message.Length, 0, 0, 0));
        return output;
    }

    public byte[] Decrypt(byte[] message)
    {
        // For fewer than 17 bytes the length is negative, and creating the array throws before the
        // native call.
        byte[] output = new byte[message.Length - 17];
        Check(crypto_secretstream_xchacha20poly1305_pull(receiveState, output, 0, out _, message, (ulong)message.Length, 0, 0));
        return output;
    }

    /// <summary>
    /// The native functions report failure by a nonzero result. Player.Process closes the
    /// connection when this exception reaches it.
    /// </summary>
    static void Check(int result)
    {
        if (result != 0)
            throw new InvalidDataException("The client's encryption is invalid.");
    }

    [DllImport(Library)]
    static extern int sodium_init();

    [DllImport(Library)]
    static extern int crypto_kx_keypair(byte[] publicKey, byte[] secretKey);

    [DllImport(Library)]
    static extern int crypto_kx_server_session_keys(byte[] rx, byte[] tx, byte[] open, byte[] secret, byte[] clientKey);

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_init_push(byte[] state, byte[] header, byte[] key);

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_init_pull(byte[] state, byte[] header, byte[] key);

    /// <summary>
    /// The nint parameters are pointers in C, so that 0 can be passed as null.
    /// </summary>
    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_push(
        byte[] state,
        byte[] output,
        nint outputLength,
        byte[] message,
        ulong length,
        nint associated,
        ulong associatedLength,
        byte tag
    );

    [DllImport(Library)]
    static extern int crypto_secretstream_xchacha20poly1305_pull(
        byte[] state,
        byte[] output,
        nint outputLength,
        out byte tag,
        byte[] message,
        ulong length,
        nint associated,
        ulong associatedLength
    );
}

/*
 * Measures how many entity messages per second can be framed into a buffer, with and without
 * encryption, and how many can be read and passed to a script. All cases share one buffer: Write
 * empties and refills it on each call, while Read decodes the single packet that Run has placed
 * there. The interpreter starts only after the write cases, which do not need it.
 */
using Benchmarks.Interpreter;
using Interpreter.Binding;
using Interpreter.Runtime;
using Modules.GameServer;
using Modules.GameServer.Frames;
using Modules.GameServer.Protocol;

namespace Benchmarks.Modules.GameServer;

/// <summary>
/// Measures the processing of entity messages between scripts and the socket on one core, without the network. Each message
/// contains 100 bytes of method arguments, which is typical for games.
/// </summary>
public sealed class EntityMessages : ScriptBenchmark
{
    const int Calls = 20_000;
    const double TargetRate = 200_000;

    readonly GamePackets packets = new();
    readonly byte[] body = new byte[100];
    readonly ByteBuffer buffer = new();

    public override void Run()
    {
        using var unencryptedCodec = new FrameCodec(null, useCompression: false);
        using var encryptedCodec = new FrameCodec(CreateStream(), useCompression: false);
        ReportCase("write rate", () => Write(unencryptedCodec));
        ReportCase("write rate with encryption", () => Write(encryptedCodec));

        StartInterpreter();
        using PyObject module = VAzaviz.CreateModule(
            "entity_messages",
            """
            class Handler:
                def HandleServerEntityMsg(self, id, kind, source, to_kind, target, method, name, body, extra):
                    pass
            handler = Handler()
            """
        );
        var handler = new ScriptHandler();
        using PyObject script = module.Get("handler");
        handler.SetHandler(script.Ref);
        byte[] packet = packets.EntityMsg(1, new(1, 70000), new(2, 80000), 9, "OnWalk"u8, body, default).ToArray();
        // EntityMsg builds a message to the server. Replacing the id in its second byte turns the
        // copy into one that a client receives.
        packet[1] = (byte)GamePacketId.EntityMsgToClient;
        // Removes the encrypted message left by the last write case, which the unencrypted codec
        // would otherwise find first.
        buffer.Consume(buffer.Unread.Length);
        unencryptedCodec.TryWrite(buffer, new(0x1001, 0, 0, 0), packet);
        ReportCase("read rate, including the script's handler", () => Read(unencryptedCodec, handler));
    }

    static void ReportCase(string description, Action body)
    {
        var (nanoseconds, bytes) = Measure(body, Calls);
        // The target of 200,000 messages per second allows 5,000 ns for each.
        Report($"{description}, {nanoseconds:F0} ns", 1e9 / nanoseconds, "messages/s", TargetRate, isMinimum: true);
        // Rounding hides stray allocations: 80 bytes over 20,000 calls are 0.004 per message and
        // count as 0.
        Report("    managed memory", Math.Round(bytes, 2), "bytes per message", 0);
    }

    void Write(FrameCodec codec)
    {
        // Without this, the buffer would grow with each of the measured calls.
        buffer.Consume(buffer.Unread.Length);
        ReadOnlySpan<byte> packet = packets.EntityMsg(1, new(1, 70000), new(2, 80000), 9, "OnWalk"u8, body, default);
        codec.TryWrite(buffer, new((ushort)MessageId.GamePacketToServer, 1, 70000, 5), packet);
    }

    void Read(FrameCodec codec, ScriptHandler handler)
    {
        // The buffer is not consumed, so each call decodes the same frame again.
        codec.Read(buffer.Unread, out ServerFrame frame, out _);
        handler.OnMessage(frame.Body);
    }

    /// <summary>Creates an encrypted stream by simulating the handshake of a server.</summary>
    static SecretStream CreateStream()
    {
        var stream = new SecretStream(null);
        // The order matters: the stream is started, then receives the server's key, then the
        // header.
        stream.Start();
        byte[] serverKey = new byte[Sodium.KeySize];
        Sodium.CreateKeyPair(serverKey, new byte[Sodium.KeySize]);
        stream.TryAdvance(serverKey, out _);
        stream.TryAdvance(new byte[Sodium.StreamHeaderSize], out _);
        return stream;
    }
}

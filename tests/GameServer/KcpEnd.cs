/*
 * Turns messages into numbered segments and back, over datagrams that may be lost, repeated or
 * reordered. Send only queues pieces; Step numbers them, passes them to the output and repeats
 * them until Input sees their acknowledgement. Input also collects the other side's segments,
 * which Deliver joins into Messages. The caller has to call Step regularly, because nothing is
 * repeated without it.
 */
namespace GameServer;

/// <summary>
/// The server's side of a KCP conversation, in the simplest form that the protocol allows: fixed windows, a fixed resend
/// interval, and an immediate acknowledgement for each segment.
/// </summary>
public sealed class KcpEnd(uint conversation, int largestSegment, Action<byte[]> output)
{
    /// <summary>
    /// Limits how far numbers may run ahead of the oldest open one, in both directions.
    /// </summary>
    const int Window = 128;
    const long ResendAfter = 60;

    /// <summary>
    /// Fragment is the number of pieces that still follow, so 0 marks the last piece of a message.
    /// </summary>
    readonly record struct Segment(byte Fragment, byte[] Data);

    readonly Queue<Segment> waiting = [];
    /// <summary>
    /// Sorted by number, so that the first key is the oldest segment without an acknowledgement.
    /// </summary>
    readonly SortedDictionary<uint, (Segment Segment, long SentAt)> underWay = [];
    readonly Dictionary<uint, Segment> arrived = [];
    readonly List<byte> message = [];
    uint nextToSend;
    uint nextToReceive;
    /// <summary>
    /// Only meaningful while message holds the beginning of an incomplete message.
    /// </summary>
    int nextFragment;

    /// <summary>Gets the complete messages in order.</summary>
    public Queue<byte[]> Messages { get; } = [];

    public void Send(byte[] data)
    {
        // With a largest segment of 1200, 2500 bytes become pieces of 1200, 1200 and 100 bytes
        // with the fragments 2, 1 and 0. Empty data gives no pieces and sends nothing.
        byte[][] pieces = [.. data.Chunk(largestSegment)];
        for (int i = 0; i < pieces.Length; i++)
            waiting.Enqueue(new((byte)(pieces.Length - 1 - i), pieces[i]));
    }

    public void Input(byte[] datagram)
    {
        var reader = new BinaryReader(new MemoryStream(datagram));
        // A datagram may hold several segments, each with a header of 24 bytes. A shorter rest is
        // ignored.
        while (reader.BaseStream.Length - reader.BaseStream.Position >= 24)
        {
            if (reader.ReadUInt32() != conversation)
                return;
            byte command = reader.ReadByte();
            byte fragment = reader.ReadByte();
            reader.ReadUInt16();
            uint timestamp = reader.ReadUInt32();
            uint number = reader.ReadUInt32();
            uint before = reader.ReadUInt32();
            byte[] data = reader.ReadBytes(reader.ReadInt32());
            // The other side has received all numbers below this one, even if single
            // acknowledgements were lost. The list is a copy because entries are removed in the
            // loop.
            foreach (uint done in underWay.Keys.Where(sent => sent < before).ToList())
                underWay.Remove(done);
            if (command == 82)
                underWay.Remove(number);
            if (command == 81 && number < nextToReceive + Window)
            {
                // An old number is not stored again but is still acknowledged below, since the
                // first acknowledgement may have been lost.
                if (number >= nextToReceive)
                    arrived[number] = new(fragment, data);
                // This comes before the acknowledgement, so that Pack writes the advanced
                // nextToReceive.
                Deliver();
                output(Pack(82, 0, timestamp, number, []));
            }
            if (command == 83)
                output(Pack(84, 0, 0, 0, []));
        }
    }

    void Deliver()
    {
        for (; arrived.Remove(nextToReceive, out Segment segment); nextToReceive++)
        {
            // The first piece of a message may have any count; each further one must be lower by
            // one.
            if (message.Count > 0 && segment.Fragment != nextFragment)
                throw new InvalidDataException($"Received fragment {segment.Fragment} instead of {nextFragment}.");
            nextFragment = segment.Fragment - 1;
            message.AddRange(segment.Data);
            if (segment.Fragment > 0)
                continue;
            Messages.Enqueue([.. message]);
            message.Clear();
        }
    }

    public void Step(long now)
    {
        // The start time lies so far back that the segment is due at once. With long.MinValue
        // itself, the subtraction below would overflow and become negative.
        while (waiting.Count > 0 && (underWay.Count == 0 || nextToSend < underWay.Keys.First() + Window))
            underWay[nextToSend++] = (waiting.Dequeue(), long.MinValue / 2);
        // The loop assigns to the dictionary, so it runs over a copy.
        foreach (var (number, (segment, sentAt)) in underWay.ToList())
        {
            if (now - sentAt < ResendAfter)
                continue;
            underWay[number] = (segment, now);
            output(Pack(81, segment.Fragment, (uint)now, number, segment.Data));
        }
    }

    /// <summary>
    /// The fields have the order in which Input reads them. Each segment carries nextToReceive, so
    /// data segments acknowledge too.
    /// </summary>
    byte[] Pack(byte command, byte fragment, uint timestamp, uint number, byte[] data)
    {
        var packed = new MemoryStream();
        var writer = new BinaryWriter(packed);
        writer.Write(conversation);
        writer.Write(command);
        writer.Write(fragment);
        writer.Write((ushort)Window);
        writer.Write(timestamp);
        writer.Write(number);
        writer.Write(nextToReceive);
        writer.Write(data.Length);
        writer.Write(data);
        return packed.ToArray();
    }
}

/*
 * Carries a client's frames over datagrams once Player has started KCP. Player.Send queues frames
 * here, and Player.Step passes the time to Step, which sends new segments and repeats
 * unacknowledged ones. Player.ReceiveDatagram gives each datagram to Input and then empties
 * Messages. Output is called directly from within Input and Step, and all state is kept without
 * locks.
 */
namespace GameServer;

/// <summary>
/// The server's side of a KCP conversation, in the simplest form that the protocol allows: fixed windows, a fixed resend
/// interval, and an immediate acknowledgement for each segment.
/// </summary>
public sealed class KcpEndpoint(uint conversation, int maxSegmentSize, Action<byte[]> output)
{
    const int Window = 128;
    /// <summary>
    /// The unit is that of the time passed to Step, which is milliseconds in Player.
    /// </summary>
    const long ResendInterval = 60;

    readonly record struct Segment(byte Fragment, byte[] Data);

    /// <summary>
    /// Segments wait here without a number until the window has room for them.
    /// </summary>
    readonly Queue<Segment> sendQueue = [];
    readonly SortedDictionary<uint, (Segment Segment, long SendTime)> unacknowledged = [];
    /// <summary>
    /// Holds segments that came before a missing one, by number; a repeated segment replaces its
    /// equal.
    /// </summary>
    readonly Dictionary<uint, Segment> receivedSegments = [];
    readonly List<byte> message = [];
    uint nextToSend;
    uint nextToReceive;
    int nextFragment;

    /// <summary>Gets the complete messages in order.</summary>
    public Queue<byte[]> Messages { get; } = [];

    public void Send(byte[] data)
    {
        byte[][] fragments = [.. data.Chunk(maxSegmentSize)];
        // The count fits into a byte for up to 256 fragments, which are 307200 bytes at Player's
        // segment size of 1200.
        for (int i = 0; i < fragments.Length; i++)
            sendQueue.Enqueue(new((byte)(fragments.Length - 1 - i), fragments[i]));
    }

    public void Input(byte[] datagram)
    {
        var reader = new BinaryReader(new MemoryStream(datagram));
        while (reader.BaseStream.Length - reader.BaseStream.Position >= 24)
        {
            // A segment of another conversation ends the processing, including whatever follows it
            // in the datagram.
            if (reader.ReadUInt32() != conversation)
                return;
            byte command = reader.ReadByte();
            byte fragment = reader.ReadByte();
            // The client's window size is skipped, because this side keeps to its own fixed
            // window.
            reader.ReadUInt16();
            uint timestamp = reader.ReadUInt32();
            uint number = reader.ReadUInt32();
            uint firstUnacknowledged = reader.ReadUInt32();
            byte[] data = reader.ReadBytes(reader.ReadInt32());
            foreach (
                uint acknowledged in unacknowledged.Keys.Where(sequenceNumber => sequenceNumber < firstUnacknowledged).ToList()
            )
                unacknowledged.Remove(acknowledged);
            // Command 82 acknowledges one number, which may be later than others that are still
            // missing.
            if (command == 82)
                unacknowledged.Remove(number);
            // Command 81 carries data. A number beyond the window gets no acknowledgement, so the
            // client has to send it again later.
            if (command == 81 && number < nextToReceive + Window)
            {
                if (number >= nextToReceive)
                    receivedSegments[number] = new(fragment, data);
                AssembleMessages();
                // The client's timestamp is returned unchanged, which lets the client measure the
                // round trip.
                output(CreateSegment(82, 0, timestamp, number, []));
            }
            // Command 83 asks for the window size, which is part of the header of the reply 84.
            if (command == 83)
                output(CreateSegment(84, 0, 0, 0, []));
        }
    }

    void AssembleMessages()
    {
        // If 6 and 7 are stored and 5 arrives, the loop takes all three and stops at 8. A gap ends
        // it until the missing number comes.
        for (; receivedSegments.Remove(nextToReceive, out Segment segment); nextToReceive++)
        {
            if (message.Count > 0 && segment.Fragment != nextFragment)
                throw new InvalidDataException($"Received fragment {segment.Fragment} instead of {nextFragment}.");
            nextFragment = segment.Fragment - 1;
            message.AddRange(segment.Data);
            // The message is incomplete, but the loop still advances nextToReceive.
            if (segment.Fragment > 0)
                continue;
            Messages.Enqueue([.. message]);
            message.Clear();
        }
    }

    public void Step(long now)
    {
        // If 10 is the oldest unacknowledged number, numbers up to 137 may be sent, even if most
        // of those between are already acknowledged.
        while (sendQueue.Count > 0 && (unacknowledged.Count == 0 || nextToSend < unacknowledged.Keys.First() + Window))
            unacknowledged[nextToSend++] = (sendQueue.Dequeue(), long.MinValue / 2);
        foreach (var (number, (segment, sendTime)) in unacknowledged.ToList())
        {
            // A new segment passes this check at once; one that was sent is due again after
            // exactly 60.
            if (now - sendTime < ResendInterval)
                continue;
            // The segment keeps its number when it is repeated, so the receiver can recognise
            // duplicates.
            unacknowledged[number] = (segment, now);
            output(CreateSegment(81, segment.Fragment, (uint)now, number, segment.Data));
        }
    }

    /// <summary>
    /// BinaryWriter writes little-endian numbers, as BinaryReader expects in Input. The fields
    /// before the data take 24 bytes.
    /// </summary>
    byte[] CreateSegment(byte command, byte fragment, uint timestamp, uint number, byte[] data)
    {
        var stream = new MemoryStream();
        var writer = new BinaryWriter(stream);
        writer.Write(conversation);
        writer.Write(command);
        writer.Write(fragment);
        writer.Write((ushort)Window);
        writer.Write(timestamp);
        writer.Write(number);
        writer.Write(nextToReceive);
        writer.Write(data.Length);
        writer.Write(data);
        return stream.ToArray();
    }
}

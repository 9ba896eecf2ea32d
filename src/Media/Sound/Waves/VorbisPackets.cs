using NVorbis;
using NVorbis.Contracts;
using IPacketProvider = NVorbis.Contracts.IPacketProvider;

namespace Engine.Sound;

/// <summary>
/// The packets of an Ogg file, without what they say about their places in it: where that is wrong, the decoder would never come to an
/// end. How long they are says where they are, too.
/// </summary>
sealed class VorbisPackets(IPacketProvider file) : IPacketProvider
{
    /// <summary>Those that have been read to find a place, and are still to be decoded.</summary>
    readonly Queue<IPacket> found = new();

    public bool CanSeek => true;
    public int StreamSerial => file.StreamSerial;

    public IPacket GetNextPacket()
    {
        if (found.TryDequeue(out IPacket? packet))
            return packet;
        packet = file.GetNextPacket();
        if (packet is DataPacket data)
            data.GranulePosition = null;
        return packet;
    }

    public IPacket PeekNextPacket() => file.PeekNextPacket();

    /// <summary>
    /// Goes on from the beginning to a frame: the packet comes next that it needs before its own one. Answers where that begins.
    /// </summary>
    public long SeekTo(long frame, int before, GetPacketGranuleCount lengthOf)
    {
        long begin = 0;
        IPacket former = GetNextPacket();
        while (GetNextPacket() is { } packet)
        {
            long end = begin + lengthOf(packet);
            packet.Reset();
            if (end > frame)
            {
                found.Enqueue(former);
                found.Enqueue(packet);
                break;
            }
            (former, begin) = (packet, end);
        }
        return begin;
    }

    public long GetGranuleCount() => file.GetGranuleCount();
}

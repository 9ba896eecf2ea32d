using NVorbis;
using NVorbis.Contracts;
using IPacketProvider = NVorbis.Contracts.IPacketProvider;

namespace Engine.Sound;

/// <summary>
/// The packets of an Ogg file without their position fields. With wrong positions, the decoder would never finish. The positions
/// are calculated from the lengths of the packets instead.
/// </summary>
sealed class VorbisPackets(IPacketProvider file) : IPacketProvider
{
    /// <summary>Packets that were read while seeking and must still be decoded.</summary>
    readonly Queue<IPacket> pendingPackets = new();

    public bool CanSeek => true;
    public int StreamSerial => file.StreamSerial;

    public IPacket GetNextPacket()
    {
        if (pendingPackets.TryDequeue(out IPacket? packet))
            return packet;
        packet = file.GetNextPacket();
        if (packet is DataPacket data)
            data.GranulePosition = null;
        return packet;
    }

    public IPacket PeekNextPacket() => file.PeekNextPacket();

    /// <summary>
    /// Seeks from the start of the file to a frame and returns the position at which the frame's packet starts.
    /// <see cref="GetNextPacket"/> then first returns the packet before it, because the decoder needs both.
    /// </summary>
    public long SeekTo(long frame, int before, GetPacketGranuleCount getLength)
    {
        long start = 0;
        IPacket previousPacket = GetNextPacket();
        while (GetNextPacket() is { } packet)
        {
            long end = start + getLength(packet);
            packet.Reset();
            if (end > frame)
            {
                pendingPackets.Enqueue(previousPacket);
                pendingPackets.Enqueue(packet);
                break;
            }
            (previousPacket, start) = (packet, end);
        }
        return start;
    }

    public long GetGranuleCount() => file.GetGranuleCount();
}

using NVorbis;
using NVorbis.Contracts;
using IPacketProvider = NVorbis.Contracts.IPacketProvider;

namespace Engine.Sound;

/// <summary>
/// The packets of an Ogg file, without what they say about their places in it: where that is wrong, the decoder would never come to an
/// end.
/// </summary>
sealed class VorbisPackets(IPacketProvider file) : IPacketProvider
{
    public bool CanSeek => file.CanSeek;
    public int StreamSerial => file.StreamSerial;

    public IPacket GetNextPacket()
    {
        IPacket packet = file.GetNextPacket();
        if (packet is DataPacket data)
            data.GranulePosition = null;
        return packet;
    }

    public IPacket PeekNextPacket() => file.PeekNextPacket();

    public long SeekTo(long frame, int before, GetPacketGranuleCount count) => file.SeekTo(frame, before, count);

    public long GetGranuleCount() => file.GetGranuleCount();
}

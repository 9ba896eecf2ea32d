namespace Modules.GameServer.Kcp;

delegate void KcpOutput(ReadOnlySpan<byte> datagram);

/// <summary>Collects segments in a datagram and sends it when the next segment does not fit.</summary>
sealed class KcpDatagram(int largest, KcpOutput output)
{
    readonly byte[] buffer = new byte[largest];
    int used;

    public void Add(in KcpHeader header, ReadOnlySpan<byte> data)
    {
        int size = KcpHeader.Size + data.Length;
        if (used + size > buffer.Length)
            Send();
        header.Write(buffer.AsSpan(used));
        data.CopyTo(buffer.AsSpan(used + KcpHeader.Size));
        used += size;
    }

    public void Send()
    {
        if (used > 0)
            output(buffer.AsSpan(0, used));
        used = 0;
    }
}

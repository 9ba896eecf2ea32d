namespace Modules.GameServer.Kcp;

delegate void KcpOutput(ReadOnlySpan<byte> datagram);

/// <summary>Collects segments in a datagram and sends it when the next segment does not fit.</summary>
sealed class KcpDatagram(int maxSize, KcpOutput output)
{
    readonly byte[] buffer = new byte[maxSize];
    int length;

    public void Add(in KcpHeader header, ReadOnlySpan<byte> data)
    {
        int size = KcpHeader.Size + data.Length;
        if (length + size > buffer.Length)
            Send();
        header.Write(buffer.AsSpan(length));
        data.CopyTo(buffer.AsSpan(length + KcpHeader.Size));
        length += size;
    }

    public void Send()
    {
        if (length > 0)
            output(buffer.AsSpan(0, length));
        length = 0;
    }
}

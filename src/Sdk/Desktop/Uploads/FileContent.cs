using System.Net;

namespace Sdk.Desktop;

/// <summary>Sends a file as it was at the beginning: what is added to a log meanwhile stays out.</summary>
/// <param name="sent">Hears after each piece which part of the file has been sent.</param>
sealed class FileContent(FileStream file, Action<double> sent) : HttpContent
{
    readonly long length = file.Length;

    protected override bool TryComputeLength(out long length)
    {
        length = this.length;
        return true;
    }

    protected override Task SerializeToStreamAsync(Stream stream, TransportContext? context) =>
        SerializeToStreamAsync(stream, context, CancellationToken.None);

    protected override async Task SerializeToStreamAsync(Stream stream, TransportContext? context, CancellationToken end)
    {
        byte[] piece = new byte[1 << 16];
        for (long left = length; left > 0; sent((length - left) / (double)length))
        {
            int read = await file.ReadAsync(piece.AsMemory(0, (int)Math.Min(left, piece.Length)), end);
            if (read == 0)
                throw new HttpRequestException("the file has become shorter");
            await stream.WriteAsync(piece.AsMemory(0, read), end);
            left -= read;
        }
    }
}

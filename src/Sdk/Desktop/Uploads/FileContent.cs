using System.Net;

namespace Sdk.Desktop;

/// <summary>
/// The content of a file up to its length at the start. Data that is appended to a log during the upload is not sent.
/// </summary>
/// <param name="sent">Called after each chunk with the fraction of the file that has been sent.</param>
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
                throw new HttpRequestException("the file became shorter during the upload");
            await stream.WriteAsync(piece.AsMemory(0, read), end);
            left -= read;
        }
    }
}

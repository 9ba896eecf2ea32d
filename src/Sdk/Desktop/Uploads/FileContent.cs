using System.Net;

namespace Sdk.Desktop;

/// <summary>
/// The content of a file to upload, up to the length that the file has when the upload starts. Data that is appended later is
/// not sent.
/// </summary>
/// <param name="onProgress">Called after each chunk with the fraction of the file that has been sent.</param>
sealed class FileContent(FileStream file, Action<double> onProgress) : HttpContent
{
    readonly long length = file.Length;

    protected override bool TryComputeLength(out long length)
    {
        length = this.length;
        return true;
    }

    protected override Task SerializeToStreamAsync(Stream stream, TransportContext? context) =>
        SerializeToStreamAsync(stream, context, CancellationToken.None);

    protected override async Task SerializeToStreamAsync(
        Stream stream,
        TransportContext? context,
        CancellationToken cancellationToken
    )
    {
        byte[] chunk = new byte[1 << 16];
        for (long remaining = length; remaining > 0; onProgress((length - remaining) / (double)length))
        {
            int bytesRead = await file.ReadAsync(chunk.AsMemory(0, (int)Math.Min(remaining, chunk.Length)), cancellationToken);
            if (bytesRead == 0)
                throw new HttpRequestException("the file became shorter during the upload");
            await stream.WriteAsync(chunk.AsMemory(0, bytesRead), cancellationToken);
            remaining -= bytesRead;
        }
    }
}

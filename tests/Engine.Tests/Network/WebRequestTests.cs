/*
 * Runs web requests against small local servers that send prepared bytes, and checks results, text
 * decoding, files, size limits and errors. A test passes a response to Serve, sends the request to
 * the returned address and blocks in Wait, which needs no frames. Failures are reported through
 * result and error, not by exceptions from Wait. Servers and the temporary directory are kept in
 * fields, so that Dispose can clean up after a failed test too.
 */
using System.Collections;
using System.IO.Compression;
using System.Net;
using System.Net.Sockets;
using System.Text;
using Engine;
using Tests;
using WebRequest = Engine.WebRequest;

namespace EngineTests.Network;

public sealed class WebRequestTests : EngineTest
{
    readonly List<TcpListener> servers = [];
    readonly TempDirectory directory = new();

    public override void Dispose()
    {
        servers.ForEach(server => server.Stop());
        directory.Dispose();
        base.Dispose();
    }

    /// <summary>Starts a server that sends the response to each client, then closes the connection or keeps it open.</summary>
    string Serve(string response, bool keepOpen = false) =>
        Serve(Encoding.UTF8.GetBytes(response.ReplaceLineEndings("\r\n")), keepOpen);

    /// <summary>
    /// Sends the bytes unchanged, as compressed or non-UTF-8 bodies need. The overload for text
    /// first turns its line breaks into the CR LF that HTTP uses.
    /// </summary>
    string Serve(byte[] response, bool keepOpen = false)
    {
        var server = new TcpListener(IPAddress.Loopback, 0);
        servers.Add(server);
        server.Start();
        // The task is not awaited. It ends when Dispose stops the listener and the pending accept
        // throws.
        _ = Task.Run(async () =>
        {
            // Clients are served one after another. With keepOpen, the next one has to wait until
            // the current one disconnects.
            while (true)
            {
                using TcpClient client = await server.AcceptTcpClientAsync();
                NetworkStream stream = client.GetStream();
                // Only the start of the request is awaited, since the response does not depend on
                // it. A client that closes before sending 16 bytes makes this throw, which ends
                // the loop.
                await stream.ReadAtLeastAsync(new byte[4096], 16);
                await stream.WriteAsync(response);
                if (keepOpen)
                    await stream.CopyToAsync(Stream.Null);
            }
        });
        return $"http://127.0.0.1:{((IPEndPoint)server.LocalEndpoint).Port}/file";
    }

    const string CompleteResponse = "HTTP/1.1 200 OK\nContent-Length: 5\nConnection: close\n\nhallo";
    /// <summary>
    /// Announces 10 bytes but sends 5. With keepOpen the download stalls halfway, without it the
    /// body is cut off.
    /// </summary>
    const string PartialResponse = "HTTP/1.1 200 OK\nContent-Length: 10\nConnection: close\n\nhallo";

    [Fact]
    public void DownloadToMemoryCompletesWithoutFrame()
    {
        using var request = new WebRequest(Serve(CompleteResponse));
        IEnumerator routine = request;
        // MoveNext returns true as long as the request is not finished, so a routine can wait for
        // it.
        Assert.True(routine.MoveNext());
        request.Send();
        request.Wait();
        Assert.False(routine.MoveNext());
        Assert.Equal((WebRequestResult.Success, "hallo", 5, 1f, 200), GetState(request));

        int completedCalls = 0;
        // The request is complete, but Completed is raised only in a frame. This handler therefore
        // waits for Frame.Run, while the one added after that frame is called at once, which makes
        // two calls.
        request.Completed += _ => completedCalls++;
        Assert.Equal(0, completedCalls);
        Frame.Run();
        request.Completed += _ => completedCalls++;
        Assert.Equal(2, completedCalls);
    }

    [Fact]
    public void ByteOrderMarkIsRemovedFromText()
    {
        using var request = new WebRequest(Serve("HTTP/1.1 200 OK\nConnection: close\n\n\uFEFFhallo"));
        request.Send();
        request.Wait();
        Assert.Equal("hallo", request.text);
    }

    /// <summary>
    /// The body labelled iso-8859-1 would give three characters if the label were followed, but one
    /// is expected. An unknown charset and utf-7 give the same result as UTF-8, where the invalid
    /// byte 0xFF becomes the replacement character.
    /// </summary>
    [Theory]
    [InlineData("Content-Type: text/plain; charset=gbk", new byte[] { 0xB4, 0xE5 }, "村")]
    [InlineData("Content-Type: text/plain; charset=iso-8859-1", new byte[] { 0xE6, 0x9D, 0x91 }, "村")]
    [InlineData("Content-Type: text/plain; charset=none", new byte[] { 0x61, 0xFF }, "a\uFFFD")]
    [InlineData("Content-Type: text/plain; charset=utf-7", new byte[] { 0x61, 0xFF }, "a\uFFFD")]
    [InlineData(
        "Content-Encoding: gzip",
        new byte[] { 31, 139, 8, 0, 0, 0, 0, 0, 0, 3, 75, 4, 0, 67, 190, 183, 232, 1, 0, 0, 0 },
        "a"
    )]
    public void TextIsDecodedAsHeadersSpecify(string header, byte[] body, string text)
    {
        using var request = new WebRequest(
            Serve([.. Encoding.ASCII.GetBytes($"HTTP/1.1 200 OK\r\n{header}\r\nConnection: close\r\n\r\n"), .. body])
        );
        request.Send();
        request.Wait();
        Assert.Equal(text, request.text);
    }

    [Theory]
    [InlineData("new/file.bin")]
    [InlineData("new/https%3A%2F%2Fpictures%2F", 200)]
    public void DownloadIsWrittenToFile(string name, int extraLength = 0)
    {
        // The second case makes a file name of 225 characters, which leaves little room for the
        // suffix of a partial file.
        string file = directory[name + new string('x', extraLength)];
        using var request = new WebRequest(Serve(CompleteResponse), file);
        request.Send();
        request.Wait();
        // The text is empty because the body went to the file, but its 5 bytes are still counted.
        Assert.Equal((WebRequestResult.Success, "", 5, 1f, 200), GetState(request));
        Assert.Equal("hallo", File.ReadAllText(file));
    }

    [Fact]
    public void HttpErrorDoesNotCreateFile()
    {
        string file = directory["file.bin"];
        using var request = new WebRequest(Serve("HTTP/1.1 404 Not Found\nContent-Length: 4\nConnection: close\n\ngone"), file);
        request.Send();
        request.Wait();
        // The body of an error response is kept in memory as text, even though a file was
        // requested.
        Assert.Equal((WebRequestResult.HttpError, "HTTP 404 Not Found", "gone"), (request.result, request.error, request.text));
        Assert.False(File.Exists(file));
    }

    [Fact]
    public void AbortReportsErrorAndDeletesPartialFile()
    {
        string file = directory["file.bin"];
        using var request = new WebRequest(Serve(PartialResponse, keepOpen: true), file);
        request.Send();
        // Waits until the first half has arrived, so that the abort hits a running download. The
        // 60 s only limit a failing test.
        Assert.True(SpinWait.SpinUntil(() => request.downloadedBytes == 5, 60_000));
        Assert.Equal(0.5f, request.downloadProgress);
        // The only file now is the partial one, since the target gets its name when a download is
        // complete.
        Assert.Single(Directory.GetFiles(directory.Path));

        // A second request downloads the same file at the same time.
        using var other = new WebRequest(Serve(CompleteResponse), file);
        other.Send();
        other.Wait();
        Assert.Equal(WebRequestResult.Success, other.result);
        request.Abort();
        request.Wait();
        Assert.Equal((WebRequestResult.NetworkError, "The request was aborted."), (request.result, request.error));
        // The abort removes the first request's own partial file and leaves the file that the
        // second request finished.
        Assert.Equal([file], Directory.GetFiles(directory.Path));
        Assert.Equal("hallo", File.ReadAllText(file));
    }

    [Fact]
    public void DownloadDeletesPartialFileOfKilledClient()
    {
        string file = directory["file.bin"];
        // Has the name pattern of a partial file for this target, left by a process that could not
        // clean up.
        File.WriteAllText(file + ".0123.part", "ha");
        using var request = new WebRequest(Serve(CompleteResponse), file);
        request.Send();
        request.Wait();
        Assert.Equal([file], Directory.GetFiles(directory.Path));
    }

    [Fact]
    public void LongErrorResponseIsTruncated()
    {
        string longBody = new('x', 5 << 20);
        using var request = new WebRequest(Serve($"HTTP/1.1 500 Broken\nConnection: close\n\n{longBody}"));
        request.Send();
        request.Wait();
        // Of the 5 MiB sent, only the first 1 MiB (1 << 20 bytes) is kept, and the result is still
        // the HTTP error.
        Assert.Equal((WebRequestResult.HttpError, 1 << 20), (request.result, request.data.Length));
    }

    /// <summary>A response must be rejected because of its announced length alone. The server sends no body here.</summary>
    [Fact]
    public void OversizedResponseIsRejectedBeforeReading()
    {
        // The connection stays open, so a client that tried to read the body first would wait
        // instead of reporting the limit.
        using var request = new WebRequest(Serve("HTTP/1.1 200 OK\nContent-Length: 300000000\n\n", keepOpen: true));
        request.Send();
        request.Wait();
        Assert.Equal(
            "300,000,000 bytes in a web response are not allowed. The number must be from 0 to 268,435,456.",
            request.error
        );
    }

    /// <summary>
    /// A few hundred kilobytes can decompress to more data than fits into memory. The decompressed data must not be left to the
    /// garbage collector, which may free it much later.
    /// </summary>
    [Fact]
    public void SizeLimitAppliesToDecompressedResponse()
    {
        using var response = new MemoryStream();
        response.Write("HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nConnection: close\r\n\r\n"u8);
        // The stream must be closed before ToArray, because closing writes the end of the gzip
        // data. The loop includes the maximum itself, so it writes 257 blocks of 1 MiB, one more
        // than the 256 MiB allowed.
        using (var zip = new GZipStream(response, CompressionLevel.Fastest))
            for (long size = 0; size <= Engine.Limits.WebResponse.Maximum; size += 1 << 20)
                zip.Write(new byte[1 << 20]);
        using var request = new WebRequest(Serve(response.ToArray()));
        // Taken after the response was built, so its memory does not count. The counter covers the
        // whole process and never falls when memory is freed, so buffers that were already
        // collected are still found.
        long allocatedBytes = GC.GetTotalAllocatedBytes();
        request.Send();
        request.Wait();
        Assert.InRange(GC.GetTotalAllocatedBytes() - allocatedBytes, 0, Engine.Limits.WebResponse.Maximum / 4);
        // Nothing of the oversized body is kept, unlike an HTTP error, which keeps its first part.
        Assert.Equal((WebRequestResult.NetworkError, 0), (request.result, request.data.Length));
        Assert.Contains("There are more than", request.error);
    }

    [Fact]
    public void FailedRequestEndsWithNetworkError()
    {
        // The server never sends the missing half, so only the timeout of one second can end this
        // request.
        using var slow = new WebRequest(Serve(PartialResponse, keepOpen: true)) { timeout = 1 };
        using var truncated = new WebRequest(Serve(PartialResponse));
        // There is no Content-Length here, so only the incomplete gzip data shows that something
        // is missing.
        using var truncatedGzip = new WebRequest(
            Serve([
                .. "HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nConnection: close\r\n\r\n"u8,
                .. new byte[] { 31, 139, 8, 0, 0, 0, 0, 0, 0, 3, 75 },
            ])
        );
        // The server accepts the connection and closes it without sending even a status line.
        using var empty = new WebRequest(Serve(""));
        using var closedPort = new ClosedPort();
        using var refused = new WebRequest($"http://{closedPort.Address}/");
        using var malformed = new WebRequest("not a url");
        foreach (var request in new[] { slow, truncated, truncatedGzip, empty, refused, malformed })
        {
            // A malformed address must not throw here either. It is reported like the other
            // failures.
            request.Send();
            request.Wait();
            Assert.Equal(WebRequestResult.NetworkError, request.result);
            Assert.NotEmpty(request.error);
        }
        Assert.Equal("The request took more than 1 s.", slow.error);
        Assert.Contains("ended prematurely", empty.error);
    }

    /// <summary>
    /// Collects the state in one tuple, so that a failed comparison shows all five values together.
    /// </summary>
    static (WebRequestResult, string, long, float, int) GetState(WebRequest request) =>
        (request.result, request.text, request.downloadedBytes, request.downloadProgress, request.responseCode);
}

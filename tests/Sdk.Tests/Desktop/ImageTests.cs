using System.Net;
using System.Net.Sockets;
using System.Text;
using QSDK;
using Sdk.Desktop;
using SkiaSharp;
using Tests;

namespace SdkTests.Desktop;

/// <summary>Tests images that are selected, uploaded and shared.</summary>
public sealed class ImageTests : PlatformTest
{
    readonly TempDirectory directory = new("my pictures \"");
    readonly MediaUploadService uploadService;

    public ImageTests()
    {
        GLog.Level = QSDK.LogLevel.None;
        uploadService = MediaUpload.Service!;
    }

    public override void Dispose()
    {
        TestDesktop.SelectFile(null);
        directory.Dispose();
        base.Dispose();
    }

    [Fact]
    public void ImageIsSelectedAndCropped()
    {
        TestDesktop.SelectFile(CreateImage("a'b.png", 40, 20));
        var (result, image) = SelectImage(MediaUploadAspectRatio.Free);
        Assert.Equal((0, 40, 20, "image/png"), (result.Error, image!.Width, image.Height, image.MIME));
        Assert.Equal(new FileInfo(image.Path!).Length, image.Size);
        (_, image) = SelectImage(MediaUploadAspectRatio.Fixed(1, 2));
        Assert.Equal((10, 20), (image!.Width, image.Height));
        File.Delete(image.Path!);

        string text = directory["text.png"];
        File.WriteAllText(text, "no picture");
        TestDesktop.SelectFile(text);
        Assert.Equal(ErrorCode.MediaUploadImageFormatNotSupported, SelectImage(MediaUploadAspectRatio.Free).Result.Error);
        TestDesktop.SelectFile(null);
        Assert.Equal(ErrorCode.MediaUploadLocalAccessCancelled, SelectImage(MediaUploadAspectRatio.Free).Result.Error);
    }

    /// <summary>Phones store upright photos as rotated images, with the orientation in the metadata.</summary>
    [Fact]
    public void RotatedPhotoIsCroppedUpright()
    {
        using var photo = new SKBitmap(40, 20);
        photo.Erase(SKColors.Blue);
        photo.Erase(SKColors.Red, new(0, 0, 20, 20));
        byte[] jpeg = photo.Encode(SKEncodedImageFormat.Jpeg, 100).ToArray();
        const string OrientationMetadata = "FFE100224578696600004D4D002A00000008000101120003000000010006000000000000";
        string path = directory["photo.jpg"];
        File.WriteAllBytes(path, [.. jpeg[..2], .. Convert.FromHexString(OrientationMetadata), .. jpeg[2..]]);
        TestDesktop.SelectFile(path);
        var (_, original) = SelectImage(MediaUploadAspectRatio.Free);
        var (_, cropped) = SelectImage(MediaUploadAspectRatio.Fixed(1, 2));
        using var bitmap = SKBitmap.Decode(cropped!.Path);
        File.Delete(cropped.Path!);
        Assert.Equal((20, 40, 20, 40), (original!.Width, original.Height, bitmap.Width, bitmap.Height));
        Assert.True(bitmap.GetPixel(10, 5).Red > 200 && bitmap.GetPixel(10, 35).Blue > 200);
    }

    [Fact]
    public void UploadedImageCanBeFetched()
    {
        string path = CreateImage("a.png", 40, 20);
        var (result, image, _) = Upload(path);
        Assert.Equal((0, 40), (result.Error, image!.LocalImage!.Width));
        Assert.Equal(File.ReadAllBytes(path), File.ReadAllBytes(new Uri(image.URL!).LocalPath));
        Assert.Equal(
            image.URL,
            WaitForResult<string?>(complete => uploadService.FetchImage(image.URI!, (_, url) => complete(url)))
        );
        var rescaledImages = WaitForResult<Dictionary<string, string>>(complete =>
            uploadService.FetchRescaleImages([image.URI!, "x"], 10, 10, (_, images) => complete(images.List))
        );
        using var rescaled = SKBitmap.Decode(new Uri(rescaledImages[image.URI!]).LocalPath);
        Assert.Equal((1, 10, 5), (rescaledImages.Count, rescaled.Width, rescaled.Height));
    }

    [Fact]
    public void UploadIsSentToServerWithProgress()
    {
        string path = CreateImage("a.png", 900, 900);
        using var server = new UploadServer();
        UseServer(server.Address);
        var (result, image, progress) = Upload(path);
        Assert.Equal(0, result.Error);
        Assert.Equal(File.ReadAllBytes(path), server.ReceivedBody);
        Assert.StartsWith(server.Address + "/", image!.URL);
        Assert.Equal(progress.Order().Distinct(), progress);
        Assert.Equal(1.0, progress[^1]);
    }

    [Fact]
    public void UploadAddressCanContainKey()
    {
        using var server = new UploadServer();
        UseServer(server.Address + "/up/?key=5");
        string id = Upload(CreateImage("a.png", 5, 5)).Image!.URI!;
        Assert.StartsWith($"/up/?key=5&name={id}&", server.RequestPath);
        string address = $"{server.Address}/up/{id}?key=5";
        Assert.Equal(address, WaitForResult<string?>(complete => uploadService.FetchImage(id, (_, url) => complete(url))));
        Assert.Equal(
            address + "&width=3&height=2",
            WaitForResult<string?>(complete => uploadService.FetchRescaleImage(id, 3, 2, (_, image) => complete(image.URL)))
        );
    }

    [Fact]
    public void UploadedFileIncludesScriptParameters()
    {
        using var server = new UploadServer();
        UseServer(server.Address + "/?key=7");
        var file = new UploadFileInfo(CreateImage("a.png", 5, 5), "shot", "lake");
        var extra = new Dictionary<string, string> { ["player"] = "5 & 6" };
        Assert.Equal(
            0,
            WaitForResult<int>(complete => Report.Service!.Monitor.UploadFile(file, extra, result => complete(result.Error)))
        );
        Assert.EndsWith(
            """/?key=7&name=a.png&type=shot&scene=lake&params={"player":"5 & 6"}""",
            string.Join('&', server.RequestPath.Split('&').Select(Uri.UnescapeDataString))
        );
    }

    [Fact]
    public void ReportedExceptionIncludesScriptInformation()
    {
        using var server = new UploadServer();
        UseServer(server.Address);
        IMonitorService monitor = Report.Service!.Monitor;
        monitor.AddTags(new() { ["level"] = "5", ["place"] = "lake" });
        monitor.AddTagsByJson("""{"level":"6"}""");
        monitor.AddCustomInfo(new() { ["mood"] = "good" });
        monitor.ReportPatchVersion("1.2");
        monitor.ReportException(new("Error", $"{Guid.NewGuid()}", "", null, null));
        RunFramesUntil(() => server.ReceivedBody.Length > 0);
        Assert.EndsWith(
            ""","tags":{"level":"6","place":"lake"},"customInfo":{"mood":"good"},"patchVersion":"1.2"}""",
            Encoding.UTF8.GetString(server.ReceivedBody)
        );
    }

    [Theory]
    [InlineData("302 Found\r\nLocation: /login\r\nContent-Length: 0", ErrorCode.MediaUploadUploadFailed)] // not stored
    [InlineData("200 OK\r\nContent-Length: 1000000000", 0)] // the client must not read the body
    public void UploadResultDependsOnlyOnStatusCode(string response, int expected)
    {
        using var server = new UploadServer(response);
        UseServer(server.Address);
        Assert.Equal(expected, Upload(CreateImage("a.png", 5, 5)).Result.Error);
    }

    [Fact]
    public void UploadToUnresponsiveServerTimesOut()
    {
        var (listener, originalTimeout) = (new TcpListener(IPAddress.Loopback, 0), Uploads.Timeout);
        listener.Start();
        Uploads.Timeout = TimeSpan.FromMilliseconds(50);
        UseServer($"http://{listener.LocalEndpoint}");
        Assert.Equal(ErrorCode.MediaUploadUploadFailed, Upload(CreateImage("a.png", 5, 5)).Result.Error);
        Uploads.Timeout = originalTimeout;
        listener.Stop();
    }

    [Fact]
    public void ImageIsSavedInPicturesDirectory()
    {
        string path = CreateImage("view.png", 5, 5);
        foreach (string name in new[] { "view.png", "view 2.png" })
        {
            Assert.Equal((0, ShareSource.SaveImage), Share(new SaveImageShare.Image(path, "")));
            Assert.Equal(File.ReadAllBytes(path), File.ReadAllBytes(Path.Combine(TestDesktop.PicturesDirectory, name)));
        }
        Assert.Equal((ErrorCode.ShareAppNotInstalled, ShareSource.Panel), Share(new LineShare.Text("Look")));
        Assert.Equal((ErrorCode.ShareInvalidContent, ShareSource.Panel), Share(new SystemShare.Text("")));
    }

    static (int Error, ShareSource Source) Share(ShareData data) =>
        WaitForResult<(int, ShareSource)>(complete =>
            QSDK.Share.Service!.Share(data, (result, source) => complete((result.Error, source)))
        );

    (Result Result, MediaUploadLocalImage? Image) SelectImage(MediaUploadAspectRatio aspectRatio) =>
        WaitForResult<(Result, MediaUploadLocalImage?)>(complete =>
            uploadService.SelectImage(MediaUploadSource.Album, aspectRatio, (result, image) => complete((result, image)))
        );

    (Result Result, MediaUploadRemoteImage? Image, List<double> Progress) Upload(string path)
    {
        var progress = new List<double>();
        return WaitForResult<(Result, MediaUploadRemoteImage?, List<double>)>(complete =>
            uploadService.UploadImage(
                path,
                "",
                MediaUploadReviewConfig.Required(MediaUploadSecurityPolicy.Strict),
                progress.Add,
                (result, image) => complete((result, image, progress))
            )
        );
    }

    static void UseServer(string address) => Set($$"""{"reports.uploadAddress":"{{address}}"}""");

    /// <summary>Creates an image of noise, which compression cannot make smaller.</summary>
    string CreateImage(string name, int width, int height)
    {
        using var bitmap = new SKBitmap(width, height);
        new System.Random(5).NextBytes(bitmap.GetPixelSpan());
        string path = directory[name];
        using FileStream file = File.Create(path);
        bitmap.Encode(file, SKEncodedImageFormat.Png, 100);
        return path;
    }

    /// <summary>A server that accepts uploads. It responds to GET requests with an empty page.</summary>
    sealed class UploadServer : IDisposable
    {
        readonly TcpListener listener = new(IPAddress.Loopback, 0);

        public UploadServer(string response = "200 OK\r\nContent-Length: 0")
        {
            listener.Start();
            _ = Task.Run(async () =>
            {
                while (true)
                    await HandleClient(response);
            });
        }

        public string Address => $"http://{listener.LocalEndpoint}";
        public byte[] ReceivedBody { get; private set; } = [];
        public string RequestPath { get; private set; } = "";

        async Task HandleClient(string response)
        {
            using TcpClient client = await listener.AcceptTcpClientAsync();
            await using NetworkStream stream = client.GetStream();
            var header = new StringBuilder();
            while (!header.ToString().EndsWith("\r\n\r\n"))
                header.Append((char)stream.ReadByte());
            if (header.ToString().StartsWith("GET"))
                response = "200 OK\r\nContent-Length: 0";
            else
            {
                string length = header.ToString().Split("Content-Length: ")[1].Split('\r')[0];
                byte[] body = new byte[int.Parse(length)];
                await stream.ReadExactlyAsync(body);
                (ReceivedBody, RequestPath) = (body, header.ToString().Split(' ')[1]);
            }
            await stream.WriteAsync(Encoding.ASCII.GetBytes($"HTTP/1.1 {response}\r\n\r\n"));
        }

        public void Dispose() => listener.Stop();
    }
}

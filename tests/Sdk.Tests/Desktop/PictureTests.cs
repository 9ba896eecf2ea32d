/*
 * Checks how pictures are chosen, cut, uploaded, fetched again and shared, and how monitor reports
 * travel to the same upload address. Draw creates test images in a temporary folder, and
 * TestDesktop.ChooseFile sets what the file dialog will return. Uploads stay in local files until
 * UseServer writes an address to the settings, after which they go to an UploadServer that records
 * the last one. The helpers Choose, Upload and Share turn callbacks into return values, so each
 * test reads as a sequence of steps.
 */
using System.Net;
using System.Net.Sockets;
using System.Text;
using QSDK;
using Sdk.Desktop;
using SkiaSharp;
using Tests;

namespace SdkTests.Desktop;

/// <summary>Tests images that are selected, uploaded and shared.</summary>
public sealed class PictureTests : PlatformTest
{
    /// <summary>
    /// The space and the quote in the name check that paths pass undamaged through the file dialog.
    /// </summary>
    readonly TempFolder folder = new("my pictures \"");
    readonly MediaUploadService pictures;

    public PictureTests()
    {
        GLog.Level = QSDK.LogLevel.None;
        pictures = MediaUpload.Service!;
    }

    /// <summary>
    /// The chosen file is static state of TestDesktop, so it is reset before the folder that holds
    /// it goes away.
    /// </summary>
    public override void Dispose()
    {
        TestDesktop.ChooseFile(null);
        folder.Dispose();
        base.Dispose();
    }

    [Fact]
    public void APictureIsChosenAndCut()
    {
        TestDesktop.ChooseFile(Draw("a'b.png", 40, 20));
        var (result, image) = Choose(MediaUploadAspectRatio.Free);
        Assert.Equal((0, 40, 20, "image/png"), (result.Error, image!.Width, image.Height, image.MIME));
        Assert.Equal(new FileInfo(image.Path!).Length, image.Size);
        (_, image) = Choose(MediaUploadAspectRatio.Fixed(1, 2));
        // The largest 1:2 area in a picture of 40 x 20 is limited by the height: 20 / 2 = 10 wide
        // and 20 high.
        Assert.Equal((10, 20), (image!.Width, image.Height));
        File.Delete(image.Path!);

        string text = folder["text.png"];
        // The extension claims a PNG, so the format must be judged by the content.
        File.WriteAllText(text, "no picture");
        TestDesktop.ChooseFile(text);
        Assert.Equal(ErrorCode.MediaUploadImageFormatNotSupported, Choose(MediaUploadAspectRatio.Free).Result.Error);
        // A null file stands for a dialog that the player cancels.
        TestDesktop.ChooseFile(null);
        Assert.Equal(ErrorCode.MediaUploadLocalAccessCancelled, Choose(MediaUploadAspectRatio.Free).Result.Error);
    }

    /// <summary>Phones store upright photos as rotated images, with the orientation in the metadata.</summary>
    [Fact]
    public void APhotoIsCutAsItIsSeen()
    {
        using var picture = new SKBitmap(40, 20);
        picture.Erase(SKColors.Blue);
        // Makes the left half red and leaves the right half blue, so that the direction of the
        // turn can be recognized later.
        picture.Erase(SKColors.Red, new(0, 0, 20, 20));
        byte[] stored = picture.Encode(SKEncodedImageFormat.Jpeg, 100).ToArray();
        const string TurnedByAQuarter = "FFE100224578696600004D4D002A00000008000101120003000000010006000000000000";
        string path = folder["photo.jpg"];
        // The metadata goes directly behind the first two bytes, the start marker of a JPEG file,
        // because segments have to follow that marker.
        File.WriteAllBytes(path, [.. stored[..2], .. Convert.FromHexString(TurnedByAQuarter), .. stored[2..]]);
        TestDesktop.ChooseFile(path);
        var (_, whole) = Choose(MediaUploadAspectRatio.Free);
        var (_, part) = Choose(MediaUploadAspectRatio.Fixed(1, 2));
        using var seen = SKBitmap.Decode(part!.Path);
        File.Delete(part.Path!);
        // The stored 40 x 20 is seen as 20 x 40. That is already 1:2, so the cut keeps the entire
        // picture.
        Assert.Equal((20, 40, 20, 40), (whole!.Width, whole.Height, seen.Width, seen.Height));
        // The red left half must now be on top. The threshold of 200 leaves room for the losses of
        // JPEG.
        Assert.True(seen.GetPixel(10, 5).Red > 200 && seen.GetPixel(10, 35).Blue > 200);
    }

    [Fact]
    public void AnUploadedPictureIsFoundAgain()
    {
        string path = Draw("a.png", 40, 20);
        var (result, image, _) = Upload(path);
        Assert.Equal((0, 40), (result.Error, image!.LocalImage!.Width));
        // Without a server address, the URL refers to a local file, which must equal the picture
        // byte for byte.
        Assert.Equal(File.ReadAllBytes(path), File.ReadAllBytes(new Uri(image.URL!).LocalPath));
        Assert.Equal(image.URL, Ask<string?>(answer => pictures.FetchImage(image.URI!, (_, url) => answer(url))));
        // The unknown name "x" must simply be missing from the result. A picture of 40 x 20 fitted
        // into 10 x 10 keeps its proportions and becomes 10 x 5.
        var smaller = Ask<Dictionary<string, string>>(answer =>
            pictures.FetchRescaleImages([image.URI!, "x"], 10, 10, (_, images) => answer(images.List))
        );
        using var small = SKBitmap.Decode(new Uri(smaller[image.URI!]).LocalPath);
        Assert.Equal((1, 10, 5), (smaller.Count, small.Width, small.Height));
    }

    [Fact]
    public void UploadsGoToTheServerAndTellHowFarTheyAre()
    {
        // The raw pixels take 900 * 900 * 4 = 3,240,000 bytes, so the upload is large enough to
        // report progress in steps.
        string path = Draw("a.png", 900, 900);
        using var server = new UploadServer();
        UseServer(server.Address);
        var (result, image, progress) = Upload(path);
        Assert.Equal(0, result.Error);
        Assert.Equal(File.ReadAllBytes(path), server.Got);
        Assert.StartsWith(server.Address + "/", image!.URL);
        // Sorting and removing duplicates changes nothing only if each value is greater than the
        // one before.
        Assert.Equal(progress.Order().Distinct(), progress);
        Assert.Equal(1.0, progress[^1]);
    }

    [Fact]
    public void TheAddressForUploadsMayHaveAKey()
    {
        using var server = new UploadServer();
        UseServer(server.Address + "/up/?key=5");
        string id = Upload(Draw("a.png", 5, 5)).Image!.URI!;
        Assert.StartsWith($"/up/?key=5&name={id}&", server.Asked);
        // Uploading adds the name to the query, but fetching puts it into the path ahead of the
        // existing query.
        string address = $"{server.Address}/up/{id}?key=5";
        Assert.Equal(address, Ask<string?>(answer => pictures.FetchImage(id, (_, url) => answer(url))));
        // The wanted size is only appended to the address, which leaves the scaling to the server.
        Assert.Equal(
            address + "&width=3&height=2",
            Ask<string?>(answer => pictures.FetchRescaleImage(id, 3, 2, (_, image) => answer(image.URL)))
        );
    }

    [Fact]
    public void TheServerHearsWhatScriptsSayOfAFile()
    {
        using var server = new UploadServer();
        UseServer(server.Address + "/?key=7");
        var file = new UploadFileInfo(Draw("a.png", 5, 5), "shot", "lake");
        var extra = new Dictionary<string, string> { ["player"] = "5 & 6" };
        Assert.Equal(0, Ask<int>(answer => Report.Service!.Monitor.UploadFile(file, extra, result => answer(result.Error))));
        // Asked ends at the first space of the request line, so the spaces in the values must
        // arrive escaped. Each part is unescaped here for comparison.
        Assert.EndsWith(
            """/?key=7&name=a.png&type=shot&scene=lake&params={"player":"5 & 6"}""",
            string.Join('&', server.Asked.Split('&').Select(Uri.UnescapeDataString))
        );
    }

    [Fact]
    public void AFaultThatIsSentBringsAlongWhatScriptsHaveSaid()
    {
        using var server = new UploadServer();
        UseServer(server.Address);
        IMonitorService monitor = Report.Service!.Monitor;
        monitor.AddTags(new() { ["level"] = "5", ["place"] = "lake" });
        // Replaces the level set before and keeps the place, as the expected report shows.
        monitor.AddTagsByJson("""{"level":"6"}""");
        monitor.AddCustomInfo(new() { ["mood"] = "good" });
        monitor.ReportPatchVersion("1.2");
        // The random message makes the exception differ from those of earlier runs.
        monitor.ReportException(new("Error", $"{Guid.NewGuid()}", "", null, null));
        // Got is filled only once the whole body has arrived, so the report is complete when this
        // ends.
        FramesUntil(() => server.Got.Length > 0);
        Assert.EndsWith(
            ""","tags":{"level":"6","place":"lake"},"customInfo":{"mood":"good"},"patchVersion":"1.2"}""",
            Encoding.UTF8.GetString(server.Got)
        );
    }

    [Theory]
    [InlineData("302 Found\r\nLocation: /login\r\nContent-Length: 0", ErrorCode.MediaUploadUploadFailed)] // not stored
    [InlineData("200 OK\r\nContent-Length: 1000000000", 0)] // the client must not read the body
    public void OnlyTheServersCodeCounts(string answer, int expected)
    {
        using var server = new UploadServer(answer);
        UseServer(server.Address);
        Assert.Equal(expected, Upload(Draw("a.png", 5, 5)).Result.Error);
    }

    [Fact]
    public void AServerThatNeverAnswersIsGivenUp()
    {
        // The listener never accepts or answers, so only the time limit can end the upload. The
        // limit is static, so the former value is kept and put back below.
        var (silent, patience) = (new TcpListener(IPAddress.Loopback, 0), Uploads.Patience);
        silent.Start();
        Uploads.Patience = TimeSpan.FromMilliseconds(50);
        // The system assigns the port in Start, so the address can be read only after it.
        UseServer($"http://{silent.LocalEndpoint}");
        Assert.Equal(ErrorCode.MediaUploadUploadFailed, Upload(Draw("a.png", 5, 5)).Result.Error);
        Uploads.Patience = patience;
        silent.Stop();
    }

    [Fact]
    public void PicturesAreSavedAmongThePlayersOwn()
    {
        string path = Draw("view.png", 5, 5);
        // The second save of the same picture must not overwrite the first and gets a number in
        // its name.
        foreach (string name in new[] { "view.png", "view 2.png" })
        {
            Assert.Equal((0, ShareSource.SaveImage), Share(new SaveImageShare.Image(path, "")));
            Assert.Equal(File.ReadAllBytes(path), File.ReadAllBytes(Path.Combine(TestDesktop.Pictures, name)));
        }
        Assert.Equal((ErrorCode.ShareAppNotInstalled, ShareSource.Panel), Share(new LineShare.Text("Look")));
        Assert.Equal((ErrorCode.ShareInvalidContent, ShareSource.Panel), Share(new SystemShare.Text("")));
    }

    /// <summary>
    /// The method hides the class of the same name, hence the full name QSDK.Share.
    /// </summary>
    static (int Error, ShareSource Source) Share(ShareData data) =>
        Ask<(int, ShareSource)>(answer => QSDK.Share.Service!.Share(data, (result, source) => answer((result.Error, source))));

    (Result Result, MediaUploadLocalImage? Image) Choose(MediaUploadAspectRatio shape) =>
        Ask<(Result, MediaUploadLocalImage?)>(answer =>
            pictures.SelectImage(MediaUploadSource.Album, shape, (result, image) => answer((result, image)))
        );

    (Result Result, MediaUploadRemoteImage? Image, List<double> Progress) Upload(string path)
    {
        // The service adds to this list while uploading, and the same list is returned with the
        // final result.
        var progress = new List<double>();
        return Ask<(Result, MediaUploadRemoteImage?, List<double>)>(answer =>
            pictures.UploadImage(
                path,
                "",
                MediaUploadReviewConfig.Required(MediaUploadSecurityPolicy.Strict),
                progress.Add,
                (result, image) => answer((result, image, progress))
            )
        );
    }

    /// <summary>
    /// The address is inserted into the JSON unescaped, so it must not contain quotes or
    /// backslashes.
    /// </summary>
    static void UseServer(string address) => Set($$"""{"reports.uploadAddress":"{{address}}"}""");

    /// <summary>Creates an image of noise, which compression cannot make smaller.</summary>
    string Draw(string name, int width, int height)
    {
        using var picture = new SKBitmap(width, height);
        // The fixed seed produces the same picture for the same size on every run.
        new System.Random(5).NextBytes(picture.GetPixelSpan());
        string path = folder[name];
        using FileStream file = File.Create(path);
        picture.Encode(file, SKEncodedImageFormat.Png, 100);
        return path;
    }

    /// <summary>A server that accepts uploads. It responds to GET requests with an empty page.</summary>
    sealed class UploadServer : IDisposable
    {
        /// <summary>
        /// Port 0 lets the system choose a free port, so several servers can run side by side.
        /// </summary>
        readonly TcpListener listener = new(IPAddress.Loopback, 0);

        public UploadServer(string answer = "200 OK\r\nContent-Length: 0")
        {
            listener.Start();
            // Serves one connection after another in the background. Stopping the listener makes
            // the pending accept throw, which ends the loop.
            _ = Task.Run(async () =>
            {
                while (true)
                    await Take(answer);
            });
        }

        public string Address => $"http://{listener.LocalEndpoint}";
        /// <summary>
        /// Got and Asked describe the latest upload. GET requests leave them unchanged.
        /// </summary>
        public byte[] Got { get; private set; } = [];
        public string Asked { get; private set; } = "";

        async Task Take(string answer)
        {
            using TcpClient client = await listener.AcceptTcpClientAsync();
            await using NetworkStream stream = client.GetStream();
            var head = new StringBuilder();
            // Reads single bytes up to the blank line, so that no part of the body is consumed
            // with the headers.
            while (!head.ToString().EndsWith("\r\n\r\n"))
                head.Append((char)stream.ReadByte());
            if (head.ToString().StartsWith("GET"))
                answer = "200 OK\r\nContent-Length: 0";
            else
            {
                // Relies on the client sending Content-Length in exactly this spelling.
                string length = head.ToString().Split("Content-Length: ")[1].Split('\r')[0];
                byte[] body = new byte[int.Parse(length)];
                await stream.ReadExactlyAsync(body);
                (Got, Asked) = (body, head.ToString().Split(' ')[1]);
            }
            // Written after Got and Asked are set, so a client that has its answer finds them
            // filled. The connection then closes, even if the answer announced a body.
            await stream.WriteAsync(Encoding.ASCII.GetBytes($"HTTP/1.1 {answer}\r\n\r\n"));
        }

        public void Dispose() => listener.Stop();
    }
}

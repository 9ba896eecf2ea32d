using QSDK;

namespace SdkTests.Desktop;

public sealed class TranslateTests : PlatformTest
{
    [Fact]
    public void EachRequestGetsItsOwnTexts()
    {
        var service = new TranslateService();
        var answers = new List<string>();
        service.Translate(["你好", "\"a\""], (_, texts) => answers.Add(string.Join('|', texts!)));
        service.Translate(["<b>b</b>"], TranslateMimeType.HTML, (_, texts) => answers.Add(string.Join('|', texts!)));
        service.Check(["c", "d"], (_, needed) => answers.Add(string.Join('|', needed!)));
        FramesUntil(() => answers.Count == 3);
        Assert.Equal(["你好|\"a\"", "<b>b</b>", "False|False"], answers);
    }
}

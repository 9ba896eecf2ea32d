/*
 * Checks that three texts, among them quotes and markup, come back from the service unchanged and
 * in their order, and that Check answers False for "c" and "d"; the callbacks share one list, and
 * frames run until it has three entries.
 */
using QSDK;

namespace SdkTests.Desktop;

public sealed class TranslateTests : PlatformTest
{
    [Fact]
    public void EachTranslationReceivesItsTexts()
    {
        var service = new TranslateService();
        var results = new List<string>();
        service.Translate(["你好", "\"a\""], (_, texts) => results.Add(string.Join('|', texts!)));
        service.Translate(["<b>b</b>"], TranslateMimeType.HTML, (_, texts) => results.Add(string.Join('|', texts!)));
        service.Check(["c", "d"], (_, needed) => results.Add(string.Join('|', needed!)));
        RunFramesUntil(() => results.Count == 3);
        Assert.Equal(["你好|\"a\"", "<b>b</b>", "False|False"], results);
    }
}

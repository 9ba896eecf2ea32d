/*
 * Checks that a URL, with or without a scheme, is split into host, service and target: without a
 * port the scheme becomes the service, a missing path becomes "/", and the fragment is dropped.
 */
using Modules.Dido;

namespace Modules.Tests.Dido;

public class UrlTests
{
    [Theory]
    [InlineData("http://a.org", "a.org", "http", "/")]
    [InlineData("https://a.org:81/b?c=d#e", "a.org", "81", "/b?c=d")]
    [InlineData("http://a.org:81?b=/c", "a.org", "81", "/?b=/c")]
    [InlineData("http://[::1]:81/b", "::1", "81", "/b")]
    [InlineData("a.org:81/b?c=http://d.org/e", "a.org", "81", "/b?c=http://d.org/e")]
    public void UrlIsSplitIntoHostServiceAndTarget(string text, string host, string service, string target)
    {
        Assert.True(Url.TryParse(text, out Url url));
        Assert.Equal((host, service, target), (url.Host, url.Service, url.Target));
    }
}

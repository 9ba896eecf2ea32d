using System.Text;
using Modules.Dido;

namespace Modules.Tests.Dido;

public class SliceTests
{
    /// <summary>The cuts are sections of "abcd", a small slice at the end of its buffer.</summary>
    [Theory]
    [InlineData(1, 3, "bc")]
    [InlineData(2, 2, "")]
    [InlineData(2, 0, "ba")]
    [InlineData(-2, 2, "\0\0ab")]
    [InlineData(3, 6, "d\0\0")]
    [InlineData(6, 3, "\0\0d")]
    [InlineData(-300, -298, "\0\0")]
    public void CutCanExceedSliceAndRunBackwards(int begin, int end, string expected)
    {
        var slice = Slice.Copy("abcd"u8);
        Assert.Equal(expected, Encoding.ASCII.GetString(slice.GetRange(begin, end).Span));
    }
}

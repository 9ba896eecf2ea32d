/*
 * Checks that BrickFile.Read restores what BrickFileWriter.Write produced and answers broken
 * content with InvalidDataException. One set of bricks is written once into a byte array that the
 * tests share, so a test that alters bytes does so in its own copy. The alterations cover names,
 * the voxel count, contradicting sizes, cut ends and single flipped bits.
 */
using System.Text;
using Baking.Bricks;
using NimbraRenderer.GlobalSDF;

namespace RenderFeaturesTests.DistanceField;

public class BrickFileTests
{
    static readonly GlobalSDFSerializeBrick bricks = new()
    {
        Dimensions = new(3, 5, 1),
        Resolution = new(2, 2, 2),
        BricksCount = 2,
        Datas = [1, -2, short.MaxValue, short.MinValue, 5, 6, 7, 8],
    };

    /// <summary>
    /// Static initializers run in textual order, so this field must stay below bricks; above it,
    /// Write would receive null.
    /// </summary>
    static readonly byte[] file = BrickFileWriter.Write(bricks);

    [Fact]
    public void FileRoundTripsBricks()
    {
        GlobalSDFSerializeBrick read = BrickFile.Read(file);
        Assert.Equal((3, 5, 1), (read.Dimensions!.x, read.Dimensions.y, read.Dimensions.z));
        Assert.Equal((2, 2, 2), (read.Resolution!.x, read.Resolution.y, read.Resolution.z));
        Assert.Equal(2, read.BricksCount);
        Assert.Equal(bricks.Datas, read.Datas);
    }

    [Theory]
    [InlineData("GlobalSDFSerializeBrick", "GlobalSDFSerializeTrick")]
    [InlineData("GlobalSDF.V3", "GlobalSDF.V4")]
    [InlineData("Quorvane", "Quervane")]
    [InlineData("Datas", "Data5")]
    public void UnknownNamesAreRejected(string name, string replacement)
    {
        // Latin-1 maps each byte to one character and back, so the binary parts survive the detour
        // through a string. The replacements are as long as the names, which keeps all offsets
        // unchanged.
        string content = Encoding.Latin1.GetString(file);
        Assert.Throws<InvalidDataException>(() => BrickFile.Read(Encoding.Latin1.GetBytes(content.Replace(name, replacement))));
    }

    /// <summary>The file ends with the number of voxels, a byte for their type, the voxels, and a final byte.</summary>
    [Theory]
    [InlineData(9)]
    [InlineData(int.MaxValue)]
    [InlineData(-1)]
    public void WrongLengthIsRejected(int wrongLength)
    {
        byte[] changed = [.. file];
        int length = bricks.Datas!.Length;
        // With 8 shorts, the count starts 2 + 16 + 4 = 22 bytes before the end. The next assertion
        // proves that the offset still fits the layout.
        Span<byte> lengthField = changed.AsSpan(file.Length - 2 - length * sizeof(short) - sizeof(int));
        Assert.Equal(length, BitConverter.ToInt32(lengthField));
        BitConverter.TryWriteBytes(lengthField, wrongLength);
        Assert.Throws<InvalidDataException>(() => BrickFile.Read(changed));
    }

    /// <summary>
    /// The valid combination is 2 bricks of 2 * 2 * 2 voxels at two voxels per short, which gives
    /// the 8 shorts in Datas. 3 bricks would need 12 shorts, and a resolution of 4 would need 64.
    /// </summary>
    [Theory]
    [InlineData(3, 2)]
    [InlineData(-1, 2)]
    [InlineData(int.MaxValue, 2)]
    [InlineData(2, 4)]
    [InlineData(2, int.MaxValue)]
    [InlineData(2, -2)]
    public void SizesThatContradictVoxelsAreRejected(int count, int resolution)
    {
        var invalidBricks = new GlobalSDFSerializeBrick
        {
            Dimensions = bricks.Dimensions,
            Resolution = new(resolution, resolution, resolution),
            BricksCount = count,
            Datas = bricks.Datas,
        };
        Assert.Throws<InvalidDataException>(() => BrickFile.Read(BrickFileWriter.Write(invalidBricks)));
    }

    [Fact]
    public void DamagedFileIsReadOrRejected()
    {
        for (int length = 0; length < file.Length; length++)
            Assert.Throws<InvalidDataException>(() => BrickFile.Read(file[..length]));
        for (int index = 0; index < file.Length; index++)
        for (int bit = 0; bit < 8; bit++)
        {
            // A flipped bit in a voxel yields another valid file, so reading may succeed. An
            // exception of a different type escapes the catch and fails the test.
            byte[] damaged = [.. file];
            damaged[index] ^= (byte)(1 << bit);
            try
            {
                BrickFile.Read(damaged);
            }
            catch (InvalidDataException) { }
        }
    }
}

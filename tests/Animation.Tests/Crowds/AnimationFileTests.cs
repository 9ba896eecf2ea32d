/*
 * Builds a binary animation file in memory and checks how AnimationFile reads it. CreateFile
 * writes the parts in the order in which the reader takes them: the animations with their root
 * motion and events, then the extra bones, then the texture. Its parameters put single wrong
 * values into an otherwise valid file, which the rejection test uses. The tests for animation
 * instances take their characters' files from it too, so a change to the default values affects
 * them as well.
 */
using System.Text;
using Engine;
using VoskPallad;

namespace AnimationTests.Crowds;

public class AnimationFileTests
{
    /// <summary>
    /// Creates a file with two animations, one of them with root motion and an event, an extra bone, and a texture with 4
    /// frames, one per row.
    /// </summary>
    internal static byte[] CreateFile(
        int firstFrame = 0,
        int frames = 2,
        int texture = 0,
        int count = 2,
        int texelBytes = 6 * 4 * 8,
        float speed = 3f,
        float angularSpeed = 90f,
        int wrapMode = 2,
        int fps = 30
    )
    {
        var output = new MemoryStream();
        using var writer = new BinaryWriter(output, Encoding.UTF8);
        // Is just the number in the header. Two animations are written whatever it says, so
        // another count contradicts the data.
        writer.Write(count);
        for (int i = 0; i < 2; i++)
        {
            // A name of 200 characters needs two bytes for its length prefix, which covers the
            // longer form of the encoding used by BinaryWriter.
            writer.Write(i == 0 ? new string('a', 200) : "go");
            // The first animation keeps fixed, valid values: 4 frames from row 0. Only the second
            // one takes the parameters.
            writer.Write(i == 0 ? 0 : firstFrame);
            writer.Write(i == 0 ? 0 : texture);
            writer.Write(i == 0 ? 4 : frames);
            writer.Write(fps);
            writer.Write(i == 1);
            writer.Write(wrapMode);
            // Follows only where the root motion flag is set. Each frame has six numbers, the
            // velocity and then the angular velocity.
            for (int frame = 0; frame < frames && i == 1; frame++)
                foreach (float component in (float[])[0f, 0f, speed, 0f, angularSpeed, 0f])
                    writer.Write(component);
            // Doubles as the number of events: none for the first animation and one for the
            // second.
            writer.Write(i);
            if (i == 0)
                continue;
            writer.Write("step");
            writer.Write(0.5f);
            writer.Write(7);
            writer.Write("left");
            writer.Write(0.25f);
            writer.Write("");
        }
        writer.Write(true);
        writer.Write(1);
        writer.Write("hand");
        // The matrix is stored column by column, so column 1 holds 4, 5, 6 and 7.
        for (int i = 0; i < 16; i++)
            writer.Write((float)i);
        writer.Write(1);
        writer.Write(6);
        writer.Write(1);
        writer.Write(6);
        writer.Write(4);
        // Is the stated size, while the data below stays at 6 * 4 * 8 = 192 bytes. Another value
        // therefore does not fit the texture.
        writer.Write(texelBytes);
        writer.Write(new byte[6 * 4 * 8]);
        return output.ToArray();
    }

    [Fact]
    public void FileIsReadAsWritten()
    {
        // The three extra bytes show that data after the end is ignored.
        var file = new AnimationFile([.. CreateFile(), 1, 2, 3]);
        AnimationInfo go = file.Info.listAniInfo.Single(animation => animation.animationName == "go");
        Assert.Equal((2, 30, true, 2), (go.totalFrame, go.fps, go.rootMotion, go.wrapMode));
        Assert.Equal([new(0f, 0f, 3f), new(0f, 0f, 3f)], go.velocity);
        Assert.Equal(
            ("step", 7, "left", 0.25f),
            (go.eventList[0].function, go.eventList[0].intParameter, go.eventList[0].stringParameter, go.eventList[0].time)
        );
        Assert.Equal("hand", Assert.Single(file.Info.extraBoneInfo!.extraBone));
        Assert.Equal(new Vector4(4f, 5f, 6f, 7f), file.Info.extraBoneInfo.extraBindPose[0].GetColumn(1));
        Assert.Equal((6, 1, 6, 4), (file.BlockWidth, file.BlockHeight, file.Textures[0].Width, file.Textures[0].Height));
        // The list is ordered by name hash and not by position in the file, which is why tests
        // look animations up instead of using fixed indices.
        Assert.True(file.Info.listAniInfo[0].animationNameHash < file.Info.listAniInfo[1].animationNameHash);

        // The smallest valid file: a count of 0, no extra bones, and three zero numbers for the
        // texture part.
        var empty = new AnimationFile(new byte[4 + 1 + 12]);
        Assert.Empty(empty.Info.listAniInfo);
        Assert.Equal((371857150, 1099313834), (TextHash.Compute(""), TextHash.Compute("abc")));
    }

    [Fact]
    public void DamagedFilesAreRejected()
    {
        byte[] intactFile = CreateFile();
        // Each cut must give InvalidDataException itself. Throws does not accept another type,
        // such as the EndOfStreamException of a reader that runs dry.
        for (int length = 0; length < intactFile.Length; length++)
            AssertRejected(intactFile[..length]);
        AssertRejected(CreateFile(count: -1));
        AssertRejected(CreateFile(count: int.MaxValue));
        // Rows 3 and 4 would be needed, but the texture ends at row 3. With int.MaxValue the sum
        // of first row and length overflows, so a plain comparison could let it through.
        AssertRejected(CreateFile(firstFrame: 3));
        AssertRejected(CreateFile(firstFrame: int.MaxValue));
        AssertRejected(CreateFile(frames: 0));
        AssertRejected(CreateFile(texture: 1));
        AssertRejected(CreateFile(texelBytes: 8));
        AssertRejected(CreateFile(speed: float.NaN));
        // Any other changed byte is either accepted or rejected with this exception.
        for (int i = 0; i < intactFile.Length; i++)
        {
            byte[] changed = [.. intactFile];
            changed[i] ^= 0xff;
            try
            {
                _ = new AnimationFile(changed);
            }
            catch (InvalidDataException) { }
        }

        static void AssertRejected(byte[] file) => Assert.Throws<InvalidDataException>(() => new AnimationFile(file));
    }
}

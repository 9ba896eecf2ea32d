using System.Runtime.InteropServices;
using NimbraRenderer.GlobalSDF;

namespace Baking.Bricks;

/// <summary>
/// Writes bricks in the binary format MS-NRBF: the library that defines the classes, then the objects with their member names,
/// types and values. Objects refer to each other by ID.
/// </summary>
public static class BrickFileWriter
{
    const string Library = "Quorvane.NBRP.Runtime, Version=0.0.0.0, Culture=neutral, PublicKeyToken=null";

    // The IDs of the objects in the file.
    const int Root = 1;
    const int LibraryId = 2;
    const int Dimensions = 3;
    const int Resolution = 4;
    const int Voxels = 5;

    enum Record : byte
    {
        Header = 0,
        ClassWithId = 1,
        ClassWithMembersAndTypes = 5,
        MemberReference = 9,
        End = 11,
        Library = 12,
        PrimitiveArray = 15,
    }

    enum Kind : byte
    {
        Primitive = 0,
        Class = 4,
        PrimitiveArray = 7,
    }

    enum Primitive : byte
    {
        Int16 = 7,
        Int32 = 8,
    }

    public static byte[] Write(GlobalSDFSerializeBrick bricks)
    {
        var output = new MemoryStream();
        using var writer = new BinaryWriter(output);
        writer.Write((byte)Record.Header);
        WriteAll(writer, Root, -1, 1, 0);
        writer.Write((byte)Record.Library);
        writer.Write(LibraryId);
        writer.Write(Library);

        WriteClass(writer, Root, typeof(GlobalSDFSerializeBrick), ["Dimensions", "Resolution", "BricksCount", "Datas"]);
        writer.Write([(byte)Kind.Class, (byte)Kind.Class, (byte)Kind.Primitive, (byte)Kind.PrimitiveArray]);
        for (int i = 0; i < 2; i++)
        {
            writer.Write(typeof(V3).FullName!);
            writer.Write(LibraryId);
        }
        writer.Write([(byte)Primitive.Int32, (byte)Primitive.Int16]);
        writer.Write(LibraryId);
        Refer(writer, Dimensions);
        Refer(writer, Resolution);
        writer.Write(bricks.BricksCount);
        Refer(writer, Voxels);

        WriteClass(writer, Dimensions, typeof(V3), ["x", "y", "z"]);
        writer.Write([(byte)Kind.Primitive, (byte)Kind.Primitive, (byte)Kind.Primitive]);
        writer.Write([(byte)Primitive.Int32, (byte)Primitive.Int32, (byte)Primitive.Int32]);
        writer.Write(LibraryId);
        Write(writer, bricks.Dimensions!);

        writer.Write((byte)Record.ClassWithId);
        WriteAll(writer, Resolution, Dimensions);
        Write(writer, bricks.Resolution!);

        writer.Write((byte)Record.PrimitiveArray);
        WriteAll(writer, Voxels, bricks.Datas!.Length);
        writer.Write((byte)Primitive.Int16);
        writer.Write(MemoryMarshal.AsBytes(bricks.Datas.AsSpan()));
        writer.Write((byte)Record.End);
        return output.ToArray();
    }

    static void WriteClass(BinaryWriter writer, int id, Type type, string[] members)
    {
        writer.Write((byte)Record.ClassWithMembersAndTypes);
        writer.Write(id);
        writer.Write(type.FullName!);
        writer.Write(members.Length);
        foreach (string member in members)
            writer.Write(member);
    }

    static void Refer(BinaryWriter writer, int id)
    {
        writer.Write((byte)Record.MemberReference);
        writer.Write(id);
    }

    static void Write(BinaryWriter writer, V3 value) => WriteAll(writer, value.x, value.y, value.z);

    static void WriteAll(BinaryWriter writer, params ReadOnlySpan<int> values)
    {
        foreach (int value in values)
            writer.Write(value);
    }
}

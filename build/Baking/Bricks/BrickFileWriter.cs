/*
 * Serializes a set of bricks into one byte array in a single forward pass. Write emits a header,
 * the library, the root object, its two vectors, the voxel array and an end record, while the
 * helpers append to the same writer. The root holds only IDs for the vectors and voxels, which
 * follow under those IDs. The format fixes the position of each value, so reordering the writes
 * makes the file unreadable.
 */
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

    enum RecordType : byte
    {
        Header = 0,
        ClassWithId = 1,
        ClassWithMembersAndTypes = 5,
        MemberReference = 9,
        End = 11,
        Library = 12,
        PrimitiveArray = 15,
    }

    enum MemberKind : byte
    {
        Primitive = 0,
        Class = 4,
        PrimitiveArray = 7,
    }

    enum PrimitiveType : byte
    {
        Int16 = 7,
        Int32 = 8,
    }

    public static byte[] Write(GlobalSDFSerializeBrick bricks)
    {
        var output = new MemoryStream();
        using var writer = new BinaryWriter(output);
        writer.Write((byte)RecordType.Header);
        // After the root's ID come the header ID -1 and the format version 1.0.
        WriteIntegers(writer, Root, -1, 1, 0);
        writer.Write((byte)RecordType.Library);
        writer.Write(LibraryId);
        // BinaryWriter prefixes a string with its length in 7-bit groups, as the format requires.
        writer.Write(Library);

        WriteClass(writer, Root, typeof(GlobalSDFSerializeBrick), ["Dimensions", "Resolution", "BricksCount", "Datas"]);
        // The kinds of the members come first, in the order of the names above, then the details
        // in the same order: name and library for a class, the element type for a primitive or an
        // array.
        writer.Write([
            (byte)MemberKind.Class,
            (byte)MemberKind.Class,
            (byte)MemberKind.Primitive,
            (byte)MemberKind.PrimitiveArray,
        ]);
        for (int i = 0; i < 2; i++)
        {
            writer.Write(typeof(V3).FullName!);
            writer.Write(LibraryId);
        }
        writer.Write([(byte)PrimitiveType.Int32, (byte)PrimitiveType.Int16]);
        writer.Write(LibraryId);
        WriteReference(writer, Dimensions);
        WriteReference(writer, Resolution);
        // A primitive is stored inline between the references, because the values follow the
        // member order.
        writer.Write(bricks.BricksCount);
        WriteReference(writer, Voxels);

        WriteClass(writer, Dimensions, typeof(V3), ["x", "y", "z"]);
        writer.Write([(byte)MemberKind.Primitive, (byte)MemberKind.Primitive, (byte)MemberKind.Primitive]);
        writer.Write([(byte)PrimitiveType.Int32, (byte)PrimitiveType.Int32, (byte)PrimitiveType.Int32]);
        writer.Write(LibraryId);
        Write(writer, bricks.Dimensions!);

        // This record reuses the member names and types of the object Dimensions, so that object
        // must precede it and only the values follow.
        writer.Write((byte)RecordType.ClassWithId);
        WriteIntegers(writer, Resolution, Dimensions);
        Write(writer, bricks.Resolution!);

        writer.Write((byte)RecordType.PrimitiveArray);
        // The length counts elements, not bytes: 512 voxels take 1024 bytes below.
        WriteIntegers(writer, Voxels, bricks.Datas!.Length);
        writer.Write((byte)PrimitiveType.Int16);
        writer.Write(MemoryMarshal.AsBytes(bricks.Datas.AsSpan()));
        writer.Write((byte)RecordType.End);
        return output.ToArray();
    }

    static void WriteClass(BinaryWriter writer, int id, Type type, string[] members)
    {
        writer.Write((byte)RecordType.ClassWithMembersAndTypes);
        writer.Write(id);
        writer.Write(type.FullName!);
        writer.Write(members.Length);
        foreach (string member in members)
            writer.Write(member);
    }

    static void WriteReference(BinaryWriter writer, int id)
    {
        writer.Write((byte)RecordType.MemberReference);
        writer.Write(id);
    }

    static void Write(BinaryWriter writer, V3 value) => WriteIntegers(writer, value.x, value.y, value.z);

    static void WriteIntegers(BinaryWriter writer, params ReadOnlySpan<int> values)
    {
        foreach (int value in values)
            writer.Write(value);
    }
}

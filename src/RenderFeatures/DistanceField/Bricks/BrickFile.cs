/*
 * Turns the bytes of a brick file into a GlobalSDFSerializeBrick for GlobalSDFBrickAsset. The
 * public Read decodes the bytes into records, the private Read copies the members out of them, and
 * Validate checks the sizes before a caller sees the result. Data that fails a step ends in an
 * InvalidDataException, which the asset logs and treats as final.
 */
using System.Formats.Nrbf;
using System.Runtime.Serialization;

namespace NimbraRenderer.GlobalSDF;

/// <summary>
/// Reads brick files. They are object graphs in the MS-NRBF format. The reader only accepts the two expected classes and never
/// creates types by name.
/// </summary>
static class BrickFile
{
    /// <summary>
    /// Compared as text with the assembly name recorded in the file, so it has to match existing
    /// files even if these classes move to another assembly.
    /// </summary>
    const string AssemblyName = "Quorvane.NBRP.Runtime";

    /// <exception cref="InvalidDataException">The data is not a brick file or is damaged.</exception>
    public static GlobalSDFSerializeBrick Read(byte[] data)
    {
        GlobalSDFSerializeBrick bricks;
        try
        {
            bricks = Read(NrbfDecoder.Decode(new MemoryStream(data)));
        }
        catch (Exception e)
            when (e
                    is SerializationException
                        or IOException
                        or NotSupportedException
                        or ArgumentException
                        or InvalidCastException
                        or InvalidOperationException
                        or KeyNotFoundException
            )
        {
            // The asset tries again later after an IOException or ArgumentException, but not after
            // this one. The bytes are already in memory, so truncated data would fail the same way
            // each time.
            throw new InvalidDataException(e.Message, e);
        }
        Validate(bricks);
        return bricks;
    }

    static GlobalSDFSerializeBrick Read(SerializationRecord root)
    {
        ClassRecord record = GetClassRecord(root, typeof(GlobalSDFSerializeBrick));
        // The field names double as the lookup keys in the file, so renaming a field makes
        // existing files unreadable.
        return new()
        {
            Dimensions = ReadV3(record, nameof(GlobalSDFSerializeBrick.Dimensions)),
            Resolution = ReadV3(record, nameof(GlobalSDFSerializeBrick.Resolution)),
            BricksCount = record.GetInt32(nameof(GlobalSDFSerializeBrick.BricksCount)),
            Datas = ((SZArrayRecord<short>?)record.GetArrayRecord(nameof(GlobalSDFSerializeBrick.Datas)))?.GetArray(),
        };
    }

    static V3? ReadV3(ClassRecord owner, string member)
    {
        if (owner.GetClassRecord(member) is not { } value)
            return null;
        ClassRecord record = GetClassRecord(value, typeof(V3));
        return new(record.GetInt32(nameof(V3.x)), record.GetInt32(nameof(V3.y)), record.GetInt32(nameof(V3.z)));
    }

    static ClassRecord GetClassRecord(SerializationRecord record, Type type) =>
        record is ClassRecord classRecord
        && classRecord.TypeName.FullName == type.FullName
        && classRecord.TypeName.AssemblyName?.Name == AssemblyName
            ? classRecord
            : throw new InvalidDataException($"it contains a {record.TypeName.FullName} instead of a {type.Name}");

    /// <summary>Checks that the sizes in the file match the number of voxels.</summary>
    static void Validate(GlobalSDFSerializeBrick bricks)
    {
        if (bricks is { Dimensions: null or { x: >= 0, y: >= 0, z: >= 0 }, BricksCount: >= 0 })
        {
            // The limit of 256 keeps a brick at or below 8,388,608 elements, so the long product
            // below cannot overflow. Ten bricks of 8 x 8 x 8 voxels need 10 * 256 = 2560 elements;
            // surplus elements are accepted.
            if (bricks.Resolution is null or { x: >= 0 and <= 256, y: >= 0 and <= 256, z: >= 0 and <= 256 })
                if (bricks.BricksCount * bricks.ValuesPerBrick <= (bricks.Datas?.Length ?? 0))
                    return;
        }
        throw new InvalidDataException("its sizes do not match the number of its voxels");
    }
}

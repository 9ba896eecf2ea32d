namespace Modules.GameServer.Tars;

/// <summary>What a field's head says of the value behind it.</summary>
enum TarsType : byte
{
    Int8,
    Int16,
    Int32,
    Int64,
    Float,
    Double,

    /// <summary>Text with one byte for its length.</summary>
    ShortText,

    /// <summary>Text with four bytes for its length.</summary>
    LongText,
    Map,
    List,
    StructBegin,
    StructEnd,

    /// <summary>The number 0, without any bytes.</summary>
    Zero,
    Bytes,
}

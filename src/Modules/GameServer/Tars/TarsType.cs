namespace Modules.GameServer.Tars;

/// <summary>The type of a field, which the header of the field contains.</summary>
enum TarsType : byte
{
    Int8,
    Int16,
    Int32,
    Int64,
    Float,
    Double,

    /// <summary>Text whose length is stored in one byte.</summary>
    ShortText,

    /// <summary>Text whose length is stored in four bytes.</summary>
    LongText,
    Map,
    List,
    StructBegin,
    StructEnd,

    /// <summary>The number 0, which is stored without further data.</summary>
    Zero,
    Bytes,
}

namespace NimbraRenderer;

/// <summary>The data type of passes that need no data.</summary>
public struct DummyData;

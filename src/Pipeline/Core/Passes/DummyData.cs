namespace NimbraRenderer;

/// <summary>For passes that need no data of their own.</summary>
public struct DummyData;

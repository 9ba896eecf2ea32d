namespace GameTests;

/// <inheritdoc/>
/// <remarks>
/// This class exists because the name of the base class is also a namespace of the game, which would take precedence.
/// </remarks>
public abstract class UITest : EngineTests.UI.UITest;

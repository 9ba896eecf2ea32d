namespace GameTests;

/// <inheritdoc/>
/// <remarks>The game has a namespace of this name, which would come before the class itself.</remarks>
public abstract class UITest : EngineTests.UI.UITest;

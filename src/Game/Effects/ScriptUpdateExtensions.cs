namespace VoskEngine;

/// <summary>
/// Lets scripts call the update methods of some components directly when they do not want to wait for the next frame. Other
/// components do not expose these methods.
/// </summary>
public static class ScriptUpdateExtensions
{
    public static void Update(this PositionBindHelper component) => component.Update();

    public static void Start(this BattleStageShowComponent component) => component.Start();

    public static void Update(this BattleStageShowComponent component) => component.Update();
}

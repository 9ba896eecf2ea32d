namespace VoskEngine;

/// <summary>
/// Callbacks of components are not for scripts, except for these: scripts that do not want to wait for the next frame call them
/// themselves.
/// </summary>
public static class ScriptTurns
{
    public static void Update(this PositionBindHelper component) => component.Update();

    public static void Start(this BattleStageShowComponent component) => component.Start();

    public static void Update(this BattleStageShowComponent component) => component.Update();
}

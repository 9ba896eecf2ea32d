namespace Engine;

/// <summary>The order of a frame.</summary>
public static class Frame
{
    public static void Run()
    {
        MainThread.RunPosted();
        Components.Update();
        Components.LateUpdate();
        Destruction.Run();
    }
}

using Engine;
using Engine.Platform;
using Engine.Rendering;
using VoskEngine;
using Object = Engine.Object;

namespace Benchmarks.Dress;

/// <summary>
/// A figure of the sample takes everything off that it wears and puts something else on: eight pieces, each with the whole skeleton. It
/// may not be noticed in a game that draws 60 frames a second.
/// </summary>
sealed class ChangedDress : Benchmark
{
    const string Folder = "Assets/Package/people/";
    const int Pieces = 8;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("dress", 256, 256, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        SceneObject[] coats =
        [
            Resources.Load<SceneObject>(Folder + "clothes/BlueCoat.json")!,
            Resources.Load<SceneObject>(Folder + "clothes/RedCoat.json")!,
        ];
        SceneObject figure = Object.Instantiate(Resources.Load<SceneObject>(Folder + "Farmer.json")!);
        var dress = figure.AddComponent<VoskEngine.CharacterMeshHelper>();
        int worn = 0;
        PutOn();
        // The frame's end, when what was taken off is taken apart, counts too.
        Frame.Run(0.0);
        var (change, garbage) = Measure(
            () =>
            {
                for (int i = 0; i < Pieces; i++)
                    dress.RemoveMesh($"piece {i}");
                PutOn();
                Frame.Run(0.0);
            },
            5
        );
        var (idle, _) = Measure(static () => Frame.Run(0.0), 5);
        Report($"{Pieces} pieces of dress changed", (change - idle) / 1e6, "ms", 4);
        Report("    managed memory", garbage / 1024.0, "KB");
        Object.DestroyImmediate(figure);

        void PutOn()
        {
            worn = 1 - worn;
            for (int i = 0; i < Pieces; i++)
            {
                SceneObject model = Object.Instantiate(coats[worn]);
                dress.CombineMesh(model, $"piece {i}");
                Object.Destroy(model);
            }
        }
    }
}

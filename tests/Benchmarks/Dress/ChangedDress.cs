using System.Diagnostics;
using Ambrix.AssetBundles;
using Engine;
using Engine.Platform;
using Engine.Rendering;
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
    const int Changes = 300;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("dress", 256, 256, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        AssetSystem.SetResourceSimulation(false);
        AssetSystem.Initialize("Assets/Package", 3);
        SceneObject[] coats =
        [
            Resources.Load<SceneObject>(Folder + "clothes/BlueCoat.json")!,
            Resources.Load<SceneObject>(Folder + "clothes/RedCoat.json")!,
        ];
        SceneObject figure = Object.Instantiate(Resources.Load<SceneObject>(Folder + "Farmer.json")!);
        var dress = figure.AddComponent<VoskEngine.CharacterMeshHelper>();
        PutOn(coats[0]);
        // The fastest: other programs are in the way of most.
        double change = Enumerable.Range(0, Changes).Min(i => Change(coats[i % 2]));
        Report($"{Pieces} pieces of dress changed", change, "ms", 4);
        Object.DestroyImmediate(figure);
        AssetSystem.Dispose();

        double Change(SceneObject coat)
        {
            long start = Stopwatch.GetTimestamp();
            for (int i = 0; i < Pieces; i++)
                dress.RemoveMesh($"piece {i}");
            PutOn(coat);
            // Its end, when what was taken off is taken apart, counts too.
            Frame.Run(0.0);
            Device.Present();
            return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        }

        void PutOn(SceneObject coat)
        {
            for (int i = 0; i < Pieces; i++)
            {
                SceneObject model = Object.Instantiate(coat);
                dress.CombineMesh(model, $"piece {i}");
                Object.Destroy(model);
            }
        }
    }
}

using System.Diagnostics;
using Ambrix.AssetBundles;
using Engine;
using Engine.Platform;
using Engine.Rendering;
using Object = Engine.Object;

namespace Benchmarks.Dress;

/// <summary>
/// Measures how long it takes to replace all clothes of a sample character: eight meshes that each use the full skeleton. The
/// change must not cause a visible delay at 60 frames per second.
/// </summary>
sealed class ClothesChange : Benchmark
{
    const string CharacterDirectory = "Assets/Package/people/";
    const int ClothesCount = 8;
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
            Resources.Load<SceneObject>(CharacterDirectory + "clothes/BlueCoat.json")!,
            Resources.Load<SceneObject>(CharacterDirectory + "clothes/RedCoat.json")!,
        ];
        SceneObject character = Object.Instantiate(Resources.Load<SceneObject>(CharacterDirectory + "Farmer.json")!);
        var meshHelper = character.AddComponent<VoskEngine.CharacterMeshHelper>();
        PutOn(coats[0]);
        // Use the shortest time, because other processes can only slow a change down.
        double changeTime = Enumerable.Range(0, Changes).Min(i => Change(coats[i % 2]));
        Report($"time to replace {ClothesCount} pieces of clothing", changeTime, "ms", 4);
        Object.DestroyImmediate(character);
        AssetSystem.Dispose();

        double Change(SceneObject coat)
        {
            long start = Stopwatch.GetTimestamp();
            for (int i = 0; i < ClothesCount; i++)
                meshHelper.RemoveMesh($"piece {i}");
            PutOn(coat);
            // The end of the frame destroys the removed meshes, so it is part of the measurement.
            Frame.Run(0.0);
            Device.Present();
            return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
        }

        void PutOn(SceneObject coat)
        {
            for (int i = 0; i < ClothesCount; i++)
            {
                SceneObject model = Object.Instantiate(coat);
                meshHelper.CombineMesh(model, $"piece {i}");
                Object.Destroy(model);
            }
        }
    }
}

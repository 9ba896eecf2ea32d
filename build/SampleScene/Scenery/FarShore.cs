using Engine;
using SampleScene.Shapes;

namespace SampleScene.Scenery;

/// <summary>
/// Adds a lighthouse and a few huts on the far shore of the lake. They are a separate scene, in a package that is downloaded
/// during the game.
/// </summary>
sealed class FarShore(SceneBuilder builder, SceneBuilder mainScene, Materials materials)
{
    /// <summary>The position of the lighthouse on the shore, as an angle in degrees around the center of the lake.</summary>
    const float LighthouseAngle = 214f;

    /// <summary>The positions of the huts, as angles in degrees around the center of the lake.</summary>
    static readonly float[] hutAngles = [186f, 196f, 230f, 242f];

    readonly List<Vector2> buildingPositions = [];

    public void Build()
    {
        AddLighthouse();
        HouseMeshes[] designs =
        [
            new(new("FisherHut", 6f, 5f, 2.7f, 1.05f, isTimbered: false), builder, materials),
            new(new("BoatHouse", 7.5f, 5.5f, 3f, 0.9f, isTimbered: true), builder, materials),
        ];
        for (int i = 0; i < hutAngles.Length; i++)
            AddHut($"Hut {i + 1}", designs[i % 2], hutAngles[i], materials.Shutters[i % 3]);
    }

    void AddLighthouse()
    {
        SceneObject tower = builder.Add("Far Shore", "Lighthouse", FindSite(LighthouseAngle, 4f), Quaternion.identity);
        builder.AddVisiblePart(tower, "Walls", Lighthouse.CreateWalls(), materials.Plasters[0]);
        builder.AddVisiblePart(tower, "Bands", Lighthouse.CreateBands(), materials.Shutters[2]);
        builder.AddVisiblePart(tower, "Gallery", Lighthouse.CreateGallery(), materials.Iron);
        builder.AddVisiblePart(tower, "Lamp", Lighthouse.CreateLamp(), materials.Flame).shadowCastingMode = ShadowCastingMode.Off;
        Light light = SceneBuilder.AddPart(tower, "Light", new(0f, Lighthouse.Height + 1.2f, 0f)).AddComponent<Light>();
        light.color = new(1f, 0.85f, 0.6f);
        light.intensity = 40f;
        light.range = 30f;
    }

    void AddHut(string name, HouseMeshes design, float angle, Material wood)
    {
        Vector3 position = FindSite(angle, 7f);
        Vector3 toLake = new Vector3(Terrain.Lake.x, position.y, Terrain.Lake.y) - position;
        // The front door is on the side of -z.
        SceneObject hut = builder.Add("Far Shore", name, position, Quaternion.LookRotation(toLake * -1f));
        design.AddTo(hut, materials.Plasters[^1], materials.Slate, wood);
    }

    /// <summary>
    /// Returns a position behind the beach. It is moved along the shore if trees or other buildings are in the way.
    /// </summary>
    Vector3 FindSite(float startAngle, float inland)
    {
        for (float offset = 0f; ; offset += 1f)
        {
            float angle = (startAngle + offset) * Mathf.Deg2Rad;
            Vector2 outward = new(MathF.Cos(angle), MathF.Sin(angle));
            float distance = 30f;
            while (Terrain.GetHeight(Terrain.Lake.x + outward.x * distance, Terrain.Lake.y + outward.y * distance) < 1.1f)
                distance += 0.5f;
            Vector2 position = Terrain.Lake + outward * (distance + inland);
            bool isFree =
                mainScene.ShadedAreas.TrueForAll(shade => (shade.center - position).magnitude > shade.radius + 3.5f)
                && buildingPositions.TrueForAll(building => (building - position).magnitude > 12f);
            if (!isFree && offset < 90f)
                continue;
            buildingPositions.Add(position);
            return SceneBuilder.GetTerrainPosition(position.x, position.y);
        }
    }
}

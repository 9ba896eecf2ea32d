using Engine;
using SampleScene.Shapes;

namespace SampleScene.Places;

/// <summary>
/// Adds a lighthouse and a few huts on the far shore of the lake. They are a separate scene, in a package that is downloaded
/// during the game.
/// </summary>
sealed class FarShore(Placing placing, Placing land, Materials materials)
{
    /// <summary>The position of the lighthouse on the shore, as an angle in degrees around the center of the lake.</summary>
    const float AtLighthouse = 214f;

    /// <summary>The positions of the huts, as angles in degrees around the center of the lake.</summary>
    static readonly float[] atHuts = [186f, 196f, 230f, 242f];

    readonly List<Vector2> taken = [];

    public void Build()
    {
        AddLighthouse();
        HouseParts[] designs =
        [
            new(new("FisherHut", 6f, 5f, 2.7f, 1.05f, timbered: false), placing, materials),
            new(new("BoatHouse", 7.5f, 5.5f, 3f, 0.9f, timbered: true), placing, materials),
        ];
        for (int i = 0; i < atHuts.Length; i++)
            AddHut($"Hut {i + 1}", designs[i % 2], atHuts[i], materials.Shutters[i % 3]);
    }

    void AddLighthouse()
    {
        SceneObject tower = placing.Add("Far Shore", "Lighthouse", Ashore(AtLighthouse, 4f), Quaternion.identity);
        placing.ShowPart(tower, "Walls", Lighthouse.Walls(), materials.Plasters[0]);
        placing.ShowPart(tower, "Bands", Lighthouse.Bands(), materials.Shutters[2]);
        placing.ShowPart(tower, "Gallery", Lighthouse.Gallery(), materials.Iron);
        placing.ShowPart(tower, "Lamp", Lighthouse.Lamp(), materials.Flame).shadowCastingMode = ShadowCastingMode.Off;
        Light light = Placing.AddPart(tower, "Light", new(0f, Lighthouse.Height + 1.2f, 0f)).AddComponent<Light>();
        light.color = new(1f, 0.85f, 0.6f);
        light.intensity = 40f;
        light.range = 30f;
    }

    void AddHut(string name, HouseParts design, float degrees, Material wood)
    {
        Vector3 place = Ashore(degrees, 7f);
        Vector3 toLake = new Vector3(Ground.Lake.x, place.y, Ground.Lake.y) - place;
        // The front door is on the side of -z.
        SceneObject hut = placing.Add("Far Shore", name, place, Quaternion.LookRotation(toLake * -1f));
        design.Show(hut, materials.Plasters[^1], materials.Slate, wood);
    }

    /// <summary>Returns a position behind the beach. Moves along the shore if trees are in the way.</summary>
    Vector3 Ashore(float degrees, float inland)
    {
        for (float turn = 0f; ; turn += 1f)
        {
            float angle = (degrees + turn) * Mathf.Deg2Rad;
            Vector2 outward = new(MathF.Cos(angle), MathF.Sin(angle));
            float away = 30f;
            while (Ground.Height(Ground.Lake.x + outward.x * away, Ground.Lake.y + outward.y * away) < 1.1f)
                away += 0.5f;
            Vector2 place = Ground.Lake + outward * (away + inland);
            bool isFree =
                land.Shades.TrueForAll(shade => (shade.middle - place).magnitude > shade.radius + 3.5f)
                && taken.TrueForAll(other => (other - place).magnitude > 12f);
            if (!isFree && turn < 90f)
                continue;
            taken.Add(place);
            return Placing.OnGround(place.x, place.y);
        }
    }
}

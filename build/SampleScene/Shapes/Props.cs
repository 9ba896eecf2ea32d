using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates the meshes of small man-made objects.</summary>
static class Props
{
    /// <summary>Creates a fence with a length of 4 units along x.</summary>
    public static Mesh CreateFence() => MeshBuilder.BuildWithDetailLevels("Fence", 1, AddFence);

    static void AddFence(MeshBuilder builder)
    {
        for (int i = 0; i < 2; i++)
            builder.AddBeam(new(i * 2f, -0.6f, 0f), new(i * 2f, 1.15f, 0f), 0.15f);
        builder.AddBeam(new(-0.1f, 0.45f, -0.09f), new(4.1f, 0.42f, -0.09f), 0.1f);
        builder.AddBeam(new(-0.1f, 0.9f, -0.09f), new(4.1f, 0.93f, -0.09f), 0.1f);
    }

    /// <summary>Creates logs that lean against each other, in a ring of stones, which is the second sub-mesh.</summary>
    public static Mesh CreateFirePlace() => MeshBuilder.BuildWithDetailLevels("FirePlace", 1, AddFirePlace);

    static void AddFirePlace(MeshBuilder builder)
    {
        for (int i = 0; i < 6; i++)
        {
            var (x, z) = MathF.SinCos(i / 6f * MathF.Tau + 0.3f);
            Vector3 top = new(x * 0.05f, 0.46f + i % 3 * 0.05f, z * 0.05f);
            builder.AddTube(
                [(new(x * 0.42f, -0.05f, z * 0.42f), 0.06f), (top, 0.05f), (top + Vector3.up * 0.005f, 0.01f)],
                7,
                0.8f
            );
        }
        builder.SubMesh = 1;
        const int Stones = 11;
        for (int i = 0; i < Stones; i++)
        {
            var (x, z) = MathF.SinCos(i / (float)Stones * MathF.Tau);
            float size = 0.15f + i * 7 % 5 * 0.012f;
            Vector3 basePosition = new(x * 0.66f, -0.08f, z * 0.66f);
            builder.AddTube(
                [
                    (basePosition, size),
                    (basePosition + Vector3.up * size, size * 1.05f),
                    (basePosition + Vector3.up * (size * 1.5f), size * 0.7f),
                    (basePosition + Vector3.up * (size * 1.6f), 0.01f),
                ],
                7,
                0.6f
            );
        }
    }

    /// <summary>
    /// Creates a pier with a length of 23 units along z. The planks are at height 0.7. The sections are separate meshes, so that
    /// the far ones can have less detail than the near ones.
    /// </summary>
    public static IEnumerable<Mesh> CreatePier()
    {
        const int Planks = 89;
        const int PlanksInSection = 18;
        for (int first = 0; first < Planks; first += PlanksInSection)
        {
            int start = first;
            int end = Math.Min(start + PlanksInSection, Planks);
            Mesh section = MeshBuilder.BuildWithDetailLevels(
                $"Pier{start / PlanksInSection}",
                2,
                builder => AddPier(builder, start, end)
            );
            // At a distance, the gaps between the planks are thinner than a pixel and would look like dashes.
            section.coarserFrom = 0.25f;
            yield return section;
        }
    }

    static void AddPier(MeshBuilder builder, int firstPlank, int endPlank)
    {
        const float Gap = 0.04f;
        static float GetPosition(int plank) => 0.1f + plank * 0.26f;

        if (builder.DetailLevel > 0)
            builder.AddBox(new(-1.1f, 0.62f, GetPosition(firstPlank) - Gap), new(1.1f, 0.7f, GetPosition(endPlank)), 1f);
        for (int plank = firstPlank; plank < endPlank && builder.DetailLevel == 0; plank++)
        {
            float z = GetPosition(plank);
            float wobble = MathF.Sin(z * 57f) * 0.06f;
            builder.AddBox(new(-1.1f + wobble, 0.62f, z), new(1.1f + wobble, 0.7f, GetPosition(plank + 1) - Gap), 1f);
        }
        for (float z = 0.3f; z < GetPosition(endPlank); z += 3.3f)
        {
            if (z < GetPosition(firstPlank))
                continue;
            foreach (float x in (float[])[-0.95f, 0.95f])
                builder.AddTube([(new(x, -4f, z), 0.12f), (new(x, 1.25f, z), 0.11f), (new(x, 1.27f, z), 0.01f)], 8, 0.8f);
            builder.AddBeam(new(-1.1f, 0.52f, z), new(1.1f, 0.52f, z), 0.16f);
        }
    }

    /// <summary>Creates a rowing boat along z that floats at height 0. Its floor is above the water.</summary>
    public static Mesh CreateBoat() => MeshBuilder.BuildWithDetailLevels("Boat", 1, AddBoat);

    static void AddBoat(MeshBuilder builder)
    {
        int frames = builder.DetailLevel == 0 ? 10 : 5;
        const float Length = 4.4f;
        // From the keel at height 0 to the rim at height 1.
        Vector3 GetHullPoint(float i, float side, float height)
        {
            float fraction = i / frames;
            float width = MathF.Pow(MathF.Sin(MathF.PI * (0.06f + fraction * 0.88f)), 0.65f) * 0.78f;
            float rise = MathF.Pow(MathF.Abs(fraction * 2f - 1f), 2.5f) * 0.25f;
            return new(side * width * (0.55f + 0.45f * height), -0.22f + height * 0.65f + rise, (fraction - 0.5f) * Length);
        }
        for (int i = 0; i < frames; i++)
        {
            foreach (float side in (float[])[-1f, 1f])
            {
                // As seen from outside, the left end is the front end on the left side of the boat, and the rear end on its
                // right side.
                int leftFrame = side < 0f ? i + 1 : i;
                int rightFrame = side < 0f ? i : i + 1;
                Vector3 a = GetHullPoint(leftFrame, side, 0f);
                Vector3 b = GetHullPoint(leftFrame, side, 1f);
                Vector3 c = GetHullPoint(rightFrame, side, 1f);
                Vector3 d = GetHullPoint(rightFrame, side, 0f);
                builder.AddSide(a, b, c, d, 1.2f);
                Vector3 inward = Vector3.right * (-side * 0.05f);
                builder.AddSide(d + inward, c + inward, b + inward, a + inward, 1.2f);
                builder.AddSide(b, b + inward, c + inward, c, 1.2f);
            }
            const float Boards = 0.45f;
            builder.AddSide(
                GetHullPoint(i, -1f, Boards),
                GetHullPoint(i + 1, -1f, Boards),
                GetHullPoint(i + 1, 1f, Boards),
                GetHullPoint(i, 1f, Boards),
                1.2f
            );
            builder.AddSide(
                GetHullPoint(i, 1f, 0f),
                GetHullPoint(i + 1, 1f, 0f),
                GetHullPoint(i + 1, -1f, 0f),
                GetHullPoint(i, -1f, 0f),
                1.2f
            );
        }
        foreach (int end in (int[])[0, frames])
        {
            float left = end == 0 ? -1f : 1f;
            Vector3 a = GetHullPoint(end, left, 0f);
            Vector3 b = GetHullPoint(end, left, 1f);
            Vector3 c = GetHullPoint(end, -left, 1f);
            Vector3 d = GetHullPoint(end, -left, 0f);
            builder.AddSide(a, b, c, d, 1.2f);
            builder.AddSide(d, c, b, a, 1.2f);
        }
        foreach (float z in (float[])[-1.3f, -0.15f, 1f])
        {
            float end = z < 0f ? z : z + 0.3f;
            float halfWidth = GetHullPoint((end / Length + 0.5f) * frames, 1f, 0.75f).x;
            builder.AddBox(new(-halfWidth, 0.24f, z), new(halfWidth, 0.29f, z + 0.3f), 1f);
        }
    }

    /// <summary>Creates a street lamp. The sub-meshes are iron and luminous glass.</summary>
    public static Mesh CreateLamp() => MeshBuilder.BuildWithDetailLevels("Lamp", 1, AddLamp);

    static void AddLamp(MeshBuilder builder)
    {
        builder.AddTube(
            [
                (new(0f, -0.4f, 0f), 0.16f),
                (new(0f, 0.35f, 0f), 0.14f),
                (new(0f, 0.45f, 0f), 0.06f),
                (new(0f, 3f, 0f), 0.045f),
                (new(0f, 3.1f, 0f), 0.13f),
            ],
            10,
            0.6f
        );
        builder.AddTube([(new(0f, 3.5f, 0f), 0.23f), (new(0f, 3.72f, 0f), 0.03f), (new(0f, 3.85f, 0f), 0.02f)], 8, 0.6f);
        for (int i = 0; i < 4; i++)
        {
            Vector3 direction = Quaternion.Euler(0f, 45f + i * 90f, 0f) * Vector3.forward;
            builder.AddBeam(direction * 0.13f + Vector3.up * 3.1f, direction * 0.2f + Vector3.up * 3.52f, 0.03f);
        }
        builder.SubMesh = 1;
        builder.AddTube([(new(0f, 3.12f, 0f), 0.1f), (new(0f, 3.48f, 0f), 0.15f)], 8, 0.6f);
    }

    /// <summary>Creates a well with a roof. The sub-meshes are masonry, wood and roof tiles.</summary>
    public static Mesh CreateWell()
    {
        var builder = new MeshBuilder();
        builder.AddTube(
            [
                (new(0f, -0.5f, 0f), 1.05f),
                (new(0f, 0.85f, 0f), 1.05f),
                (new(0f, 0.86f, 0f), 0.75f),
                (new(0f, -0.4f, 0f), 0.75f),
                (new(0f, -0.41f, 0f), 0.01f),
            ],
            16,
            1.6f
        );
        builder.SubMesh = 1;
        foreach (float x in (float[])[-0.95f, 0.95f])
            builder.AddBeam(new(x, 0.3f, 0f), new(x, 2.5f, 0f), 0.15f);
        builder.AddBeam(new(-1.1f, 1.7f, 0f), new(1.1f, 1.7f, 0f), 0.12f);
        builder.SubMesh = 2;
        AddRoof(builder, 1.35f, 2.2f, 1.05f);
        return builder.Build("Well");
    }

    /// <summary>
    /// Creates a notice board with dark posts (first sub-mesh), planks and a small roof. The planks are 3 units wide and 1.7
    /// units high. Their center is at height 1.65. The front side is -z.
    /// </summary>
    public static Mesh CreateNoticeBoard()
    {
        var builder = new MeshBuilder();
        foreach (float x in (float[])[-1.6f, 1.6f])
            builder.AddBeam(new(x, -0.6f, 0.02f), new(x, 2.75f, 0.02f), 0.16f);
        builder.AddBeam(new(-1.7f, 2.56f, 0.02f), new(1.7f, 2.56f, 0.02f), 0.14f);
        builder.SubMesh = 1;
        for (int i = 0; i < 5; i++)
            builder.AddBox(new(-1.53f, 0.8f + i * 0.34f, -0.02f), new(1.53f, 1.14f + i * 0.34f, 0.05f), 1f);
        builder.SubMesh = 2;
        AddRoof(builder, 2f, 2.6f, 0.5f);
        return builder.Build("NoticeBoard");
    }

    /// <summary>
    /// Adds thin tiles that are visible from both sides, with the ridge at height 2.95. The parameters are the distances of the
    /// edges from the center and the height of the eaves.
    /// </summary>
    static void AddRoof(MeshBuilder builder, float x, float eaves, float z)
    {
        const float Ridge = 2.95f;
        foreach (float side in (float[])[-1f, 1f])
        {
            Vector3 left = new(x * side, eaves, z * side);
            Vector3 right = new(-x * side, eaves, z * side);
            Vector3 leftTop = new(x * side, Ridge, 0f);
            Vector3 rightTop = new(-x * side, Ridge, 0f);
            builder.AddSide(left, leftTop, rightTop, right, 2f);
            builder.AddSide(right, rightTop, leftTop, left, 2f);
        }
    }

    /// <summary>
    /// Creates a table with goods under an awning, open toward -z. The sub-meshes are the frame, the cloth and the goods.
    /// </summary>
    public static Mesh CreateStall(string name, Color stripe, Color goods) =>
        MeshBuilder.BuildWithDetailLevels(name, 1, builder => AddStall(builder, stripe, goods));

    static void AddStall(MeshBuilder builder, Color stripe, Color goods)
    {
        foreach (float x in (float[])[-1.3f, 1.3f])
        {
            builder.AddBeam(new(x, -0.4f, -0.6f), new(x, 2.1f, -0.6f), 0.07f);
            builder.AddBeam(new(x, -0.4f, 0.6f), new(x, 2.5f, 0.6f), 0.07f);
        }
        builder.AddBox(new(-1.35f, 0.82f, -0.65f), new(1.35f, 0.88f, 0.15f), 1f);
        builder.AddBox(new(-1.3f, 0.3f, -0.6f), new(1.3f, 0.82f, -0.56f), 1f);
        builder.SubMesh = 1;
        const int Stripes = 8;
        for (int i = 0; i < Stripes; i++)
        {
            float left = 1.5f - 3f * i / Stripes,
                right = left - 3f / Stripes;
            builder.Color = (i % 2 == 0 ? stripe : new Color(0.9f, 0.87f, 0.78f)).linear;
            Vector3[] edge =
            [
                new(left, 2.05f, -0.95f),
                new(left, 2.55f, 0.7f),
                new(right, 2.55f, 0.7f),
                new(right, 2.05f, -0.95f),
            ];
            builder.AddSide(edge[0], edge[1], edge[2], edge[3], 1f);
            builder.AddSide(edge[3], edge[2], edge[1], edge[0], 1f);
            Vector3 valance = new(0f, -0.22f, -0.02f);
            builder.AddSide(edge[3] + valance, edge[3], edge[0], edge[0] + valance, 1f);
            builder.AddSide(edge[0] + valance, edge[0], edge[3], edge[3] + valance, 1f);
        }
        builder.SubMesh = 2;
        for (int i = 0; i < 12; i++)
        {
            float x = i % 6 * 0.42f - 1.05f,
                z = i / 6 * 0.32f - 0.42f;
            builder.Color = Color.Lerp(goods, new(0.55f, 0.42f, 0.25f), i * 5 % 7 / 9f).linear;
            builder.AddTube([(new(x, 0.88f, z), 0.13f), (new(x, 1f, z), 0.15f), (new(x, 1.07f, z), 0.02f)], 6, 1f);
        }
    }

    public static Mesh CreateBarrel() => MeshBuilder.BuildWithDetailLevels("Barrel", 1, AddBarrel);

    static void AddBarrel(MeshBuilder builder)
    {
        builder.AddTube(
            [
                (default, 0.28f),
                (new(0f, 0.25f, 0f), 0.35f),
                (new(0f, 0.6f, 0f), 0.35f),
                (new(0f, 0.88f, 0f), 0.28f),
                (new(0f, 0.85f, 0f), 0.25f),
                (new(0f, 0.84f, 0f), 0.01f),
            ],
            12,
            0.8f
        );
    }

    public static Mesh CreateCrate() => MeshBuilder.BuildWithDetailLevels("Crate", 1, AddCrate);

    static void AddCrate(MeshBuilder builder)
    {
        builder.AddBox(new(-0.4f, 0f, -0.4f), new(0.4f, 0.8f, 0.4f), 0.85f);
        if (builder.DetailLevel > 0)
            return;
        foreach (float x in (float[])[-0.4f, 0.4f])
        {
            foreach (float z in (float[])[-0.4f, 0.4f])
                builder.AddBeam(new(x, 0f, z), new(x, 0.82f, z), 0.09f, 0.5f);
        }
    }
}

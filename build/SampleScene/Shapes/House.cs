/*
 * Derives all parts of a house from the constructor's dimensions, with the front and its door at
 * -z and y = 0 as the reference height. The walls are closed surfaces without holes; windows and
 * the door are attached in front of them. GetWindows is the single source of window positions, so
 * frames, shutters and glass line up. Each opening is modeled around its own center with -z as the
 * outer side, and the builder's Transform and WallDirection move it to its wall. Both are state
 * that stays set until it is replaced, so the order of the steps matters.
 */
using Engine;

namespace SampleScene.Shapes;

/// <summary>
/// A house with a gabled roof, whose ridge is parallel to the x axis. The parts have separate meshes, so that houses with the
/// same design can have different colors.
/// </summary>
sealed class House(string name, float width, float depth, float wallHeight, float pitch, bool isTimbered)
{
    const float Overhang = 0.55f;
    const float TextureSize = 3f;
    const float PlinthHeight = 0.45f;

    /// <summary>
    /// The pitch is the rise per unit of depth, not an angle: a wall height of 3, a depth of 6 and
    /// a pitch of 1.2 give 3 + 3 * 1.2 = 6.6.
    /// </summary>
    readonly float ridge = wallHeight + depth / 2f * pitch;

    /// <summary>Gets the position at which smoke leaves the chimney.</summary>
    public Vector3 Chimney => new(HalfWidth * 0.45f + 0.4f, ridge + 1.3f, 0.7f);

    float HalfWidth => width / 2f;
    float HalfDepth => depth / 2f;

    public Mesh CreateWalls()
    {
        var builder = new MeshBuilder();
        float x = HalfWidth;
        float z = HalfDepth;
        const float Below = -3f;
        // The corners of each wall are listed clockwise as seen from outside, since AddSide
        // derives the normal from their order.
        builder.AddSide(new(-x, Below, -z), new(-x, wallHeight, -z), new(x, wallHeight, -z), new(x, Below, -z), TextureSize);
        builder.AddSide(new(x, Below, z), new(x, wallHeight, z), new(-x, wallHeight, z), new(-x, Below, z), TextureSize);
        builder.AddSide(new(-x, Below, z), new(-x, wallHeight, z), new(-x, wallHeight, -z), new(-x, Below, -z), TextureSize);
        builder.AddSide(new(x, Below, -z), new(x, wallHeight, -z), new(x, wallHeight, z), new(x, Below, z), TextureSize);
        builder.AddGable(new(-x, wallHeight, z), new(-x, ridge, 0f), new(-x, wallHeight, -z), TextureSize);
        builder.AddGable(new(x, wallHeight, -z), new(x, ridge, 0f), new(x, wallHeight, z), TextureSize);
        // These sides are below the roof and in the ground. They are not visible, but close the mesh.
        builder.AddSide(new(-x, wallHeight, -z), new(-x, ridge, 0f), new(x, ridge, 0f), new(x, wallHeight, -z), TextureSize);
        builder.AddSide(new(x, wallHeight, z), new(x, ridge, 0f), new(-x, ridge, 0f), new(-x, wallHeight, z), TextureSize);
        builder.AddSide(new(-x, Below, z), new(-x, Below, -z), new(x, Below, -z), new(x, Below, z), TextureSize);
        return builder.Build(name + "Walls");
    }

    /// <summary>Creates the plinth, the chimney and the doorstep.</summary>
    public Mesh CreateStonework() => MeshBuilder.BuildWithDetailLevels(name + "Stonework", 1, AddStonework);

    void AddStonework(MeshBuilder builder)
    {
        float x = HalfWidth + 0.12f;
        float z = HalfDepth + 0.12f;
        builder.AddBox(new(-x, -3f, -z), new(x, PlinthHeight, z), 2f);
        float top = ridge + 1.1f;
        // The shaft starts at the top of the walls, hidden under the roof, and comes out through
        // the slope at +z. Its center in x and z must match the Chimney property, which lies just
        // above the cap.
        builder.AddBox(new(HalfWidth * 0.45f, wallHeight, 0.35f), new(HalfWidth * 0.45f + 0.8f, top, 1.05f), 1.6f);
        builder.AddBox(new(HalfWidth * 0.45f - 0.08f, top, 0.27f), new(HalfWidth * 0.45f + 0.88f, top + 0.16f, 1.13f), 1.6f);
        // The top of the doorstep is at 0.33, exactly where the lower bar of the door frame
        // begins.
        builder.AddBox(new(-0.9f, -0.6f, -z - 0.9f), new(0.9f, PlinthHeight - 0.12f, -z), 1.6f);
    }

    public Mesh CreateRoof()
    {
        var builder = new MeshBuilder();
        const float Thickness = 0.18f;
        float x = HalfWidth + Overhang;
        float z = HalfDepth + Overhang;
        // Continuing the slope outward lowers the edge: with a pitch of 1 it is 0.55 below the top
        // of the wall. The underside thus still passes through the upper edge of the wall.
        float eaves = wallHeight - Overhang * pitch;
        // The thickness is measured vertically, so a steeper roof becomes thinner across its
        // slope.
        Vector3 up = Vector3.up * Thickness;
        foreach (float side in (float[])[-1f, 1f])
        {
            // Changing the sign of both x and z is a half turn and not a mirror image, so the same
            // corner order faces outward on both slopes.
            Vector3 left = new(x * side, eaves, z * side);
            Vector3 right = new(-x * side, eaves, z * side);
            Vector3 leftTop = new(x * side, ridge, 0f);
            Vector3 rightTop = new(-x * side, ridge, 0f);
            builder.AddSide(left + up, leftTop + up, rightTop + up, right + up, 3.2f);
            builder.AddSide(right, rightTop, leftTop, left, 3.2f);
            builder.AddSide(left, left + up, right + up, right, 3.2f);
            builder.AddSide(leftTop, leftTop + up, left + up, left, 3.2f);
            builder.AddSide(right, right + up, rightTop + up, rightTop, 3.2f);
        }
        // This beam covers the line where the two slopes meet.
        builder.AddBeam(new(-x, ridge + Thickness, 0f), new(x, ridge + Thickness, 0f), 0.24f, 3.2f);
        return builder.Build(name + "Roof");
    }

    /// <summary>Creates the beams in and around the walls, the window frames, the shutters and the door.</summary>
    public Mesh CreateWoodwork()
    {
        Mesh woodwork = MeshBuilder.BuildWithDetailLevels(name + "Woodwork", 2, AddWoodwork);
        // The first coarser mesh only lacks the ends of beams, most of which are hidden, so use it early.
        woodwork.coarserFrom = 0.5f;
        return woodwork;
    }

    void AddWoodwork(MeshBuilder builder)
    {
        // The beams are given in house coordinates, so they must be added before the loop below
        // changes the transform.
        if (isTimbered)
            AddBeams(builder);
        foreach (Opening window in GetWindows())
        {
            builder.Transform = window.Pose;
            // The direction is turned with the window because the builder compares it with
            // transformed normals.
            builder.WallDirection = window.Pose.MultiplyVector(Vector3.forward);
            AddFrame(builder, window.Width, window.Height);
            foreach (float side in (float[])[-1f, 1f])
            {
                // The shutter starts at 0.475 + 0.08 = 0.555 and ends at 1.03. The frame reaches
                // 0.565, so no gap remains between them.
                float edge = side * (window.Width / 2f + 0.08f);
                float outer = edge + side * window.Width * 0.5f;
                builder.AddBox(
                    new(MathF.Min(edge, outer), -window.Height / 2f, -0.09f),
                    new(MathF.Max(edge, outer), window.Height / 2f, -0.03f),
                    1.2f
                );
            }
        }
        // Puts the center of the door at a height of 1.5. No rotation is involved, so the wall
        // direction below can be used as it is.
        builder.Transform = Matrix4x4.Translate(new(0f, PlinthHeight + 1.05f, -HalfDepth));
        builder.WallDirection = Vector3.forward;
        // The door protrudes over the beams of the wall and fills its frame.
        builder.AddBox(new(-0.58f, -1.08f, -0.15f), new(0.58f, 1.08f, 0.02f), 1.1f);
        AddFrame(builder, 1.16f, 2.16f);
    }

    public Mesh CreateGlass()
    {
        var builder = new MeshBuilder();
        foreach (Opening window in GetWindows())
        {
            builder.Transform = window.Pose;
            float x = window.Width / 2f;
            float y = window.Height / 2f;
            // The glass is 0.03 in front of the wall, which is solid behind it; in the same plane
            // the two surfaces would flicker.
            builder.AddSide(new(-x, -y, -0.03f), new(-x, y, -0.03f), new(x, y, -0.03f), new(x, -y, -0.03f), 1f);
        }
        return builder.Build(name + "Glass");
    }

    IEnumerable<Opening> GetWindows()
    {
        // A floor gets windows only if 2.2 units fit below the top of the wall. A wall height of
        // 5.5 gives floors at 0.45 and 3.15, while 2.6 gives none.
        for (float floor = PlinthHeight; floor + 2.2f < wallHeight; floor += 2.7f)
        {
            float y = floor + 1.4f;
            int count = Math.Max(2, (int)(width / 2.6f));
            for (int i = 0; i < count; i++)
            {
                // Spreads the windows evenly: a width of 8 gives three, at -2.4, 0 and 2.4.
                float x = ((i + 0.5f) / count - 0.5f) * (width - 0.8f);
                // The front of the lowest floor has no windows near the middle, where the door is.
                // In the example above, the one at 0 is left out.
                if (floor > PlinthHeight || MathF.Abs(x) > 1.5f)
                    yield return new(new(x, y, -HalfDepth), 0f);
                yield return new(new(x, y, HalfDepth), 180f);
            }
            yield return new(new(-HalfWidth, y, 0f), 90f);
            yield return new(new(HalfWidth, y, 0f), -90f);
        }
        // A window in the gable needs enough height below the ridge: a depth of 8 and a pitch of
        // 0.7 give 2.8, which is sufficient.
        if (ridge - wallHeight > 2.2f)
        {
            yield return new(new(-HalfWidth, wallHeight + 0.9f, 0f), 90f);
            yield return new(new(HalfWidth, wallHeight + 0.9f, 0f), -90f);
        }
    }

    static void AddFrame(MeshBuilder builder, float width, float height)
    {
        // Not visible at a distance.
        if (builder.DetailLevel > 1)
            return;
        const float Bar = 0.09f;
        // Only the height tells doors from windows. It also selects the front, because the door
        // leaf reaches -0.15 and its frame must protrude beyond that.
        bool isDoor = height > 2f;
        float x = width / 2f;
        float y = height / 2f;
        float front = isDoor ? -0.18f : -0.12f;
        builder.AddBox(new(-x - Bar, -y - Bar, front), new(-x, y + Bar, 0.02f), 1f);
        builder.AddBox(new(x, -y - Bar, front), new(x + Bar, y + Bar, 0.02f), 1f);
        builder.AddBox(new(-x, y, front), new(x, y + Bar, 0.02f), 1f);
        // The lower bar protrudes the most and serves as window sill or threshold.
        builder.AddBox(new(-x - 0.05f, -y - Bar, -0.2f), new(x + 0.05f, -y, 0.02f), 1f);
        if (isDoor)
            return;
        // The glazing bars enclose the plane of the glass at -0.03 and are visible in front of it.
        builder.AddBox(new(-0.025f, -y, -0.07f), new(0.025f, y, 0.01f), 1f);
        builder.AddBox(new(-x, 0.1f, -0.07f), new(x, 0.15f, 0.01f), 1f);
    }

    void AddBeams(MeshBuilder builder)
    {
        const float Beam = 0.2f;
        foreach (float side in (float[])[-1f, 1f])
        {
            float z = (HalfDepth + 0.02f) * side;
            float x = (HalfWidth + 0.02f) * side;
            // This is the number of gaps, so the loop below adds one post more: a width of 8 gives
            // 4 gaps and 5 posts.
            int posts = (int)(width / 2.6f) + 1;
            // At least one floor is required, as GetLevel divides by this number. A wall height of
            // 5.5 gives 2 floors and beams at 0.55, 2.95 and 5.35.
            int floors = Math.Max(1, (int)MathF.Round((wallHeight - PlinthHeight) / 2.7f));
            // The top beam ends below the roof.
            float GetLevel(int floor) => Mathf.Lerp(PlinthHeight + 0.1f, wallHeight - 0.15f, (float)floor / floors);

            builder.WallDirection = Vector3.back * side;
            for (int i = 0; i <= posts; i++)
            {
                float position = ((float)i / posts - 0.5f) * width;
                builder.AddBeam(new(position, PlinthHeight, z), new(position, wallHeight, z), Beam);
            }
            for (int i = 0; i <= floors; i++)
                builder.AddBeam(new(-HalfWidth, GetLevel(i), z), new(HalfWidth, GetLevel(i), z), Beam);

            builder.WallDirection = Vector3.left * side;
            for (int i = 0; i <= floors; i++)
                builder.AddBeam(new(x, GetLevel(i), -HalfDepth), new(x, GetLevel(i), HalfDepth), Beam);
            // These two beams follow the slopes of the gable up to the ridge.
            builder.AddBeam(new(x, wallHeight, -HalfDepth), new(x, ridge, 0f), Beam);
            builder.AddBeam(new(x, wallHeight, HalfDepth), new(x, ridge, 0f), Beam);
            builder.AddBeam(new(x, PlinthHeight, -HalfDepth / 2f), new(x, wallHeight, -HalfDepth / 2f), Beam);
            builder.AddBeam(new(x, PlinthHeight, HalfDepth / 2f), new(x, wallHeight, HalfDepth / 2f), Beam);
        }
    }

    /// <summary>A window in a wall, with its center and the angle of its outer side.</summary>
    readonly record struct Opening(Vector3 Center, float Angle)
    {
        public float Width => 0.95f;
        /// <summary>
        /// This must not exceed 2, or AddFrame would treat windows as doors and omit their glazing
        /// bars.
        /// </summary>
        public float Height => 1.25f;

        /// <summary>Gets the transform. The outer side is -z.</summary>
        public Matrix4x4 Pose => Matrix4x4.TRS(Center, Quaternion.Euler(0f, Angle, 0f), Vector3.one);
    }
}

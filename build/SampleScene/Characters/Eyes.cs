/*
 * Builds one mesh from two eyeballs and two eyebrows. The local functions of Build append to
 * shared lists: AddBall and AddBrow compute the shapes and triangles, and AddVertex adds one entry
 * to each vertex list, so that an index means the same vertex in all of them. No texture
 * coordinates or tangents are set, and CrowdCharacter fills in zeros for them when it combines
 * meshes.
 */
using Engine;

namespace SampleScene.Characters;

/// <summary>Creates the mesh of a villager's eyes: the eyeballs, which bones can rotate, and the eyebrows.</summary>
static class Eyes
{
    /// <summary>Creates the mesh. Each eyeball consists of colored rings around the center of the pupil.</summary>
    /// <param name="sides">The number of vertices of a ring.</param>
    public static Mesh Build(Color iris, Color brow, int sides = 14)
    {
        Color white = new(0.78f, 0.75f, 0.72f);
        // The angles are in degrees, measured at the center of the eyeball from the direction of the pupil.
        (float angle, Color color)[] rings =
        [
            (0f, new(0.02f, 0.02f, 0.02f)),
            (11f, new(0.02f, 0.02f, 0.02f)),
            (13f, iris),
            (26f, iris),
            (30f, Color.Lerp(iris, Color.black, 0.55f)),
            (33f, white),
            (60f, white),
            (95f, new(0.6f, 0.45f, 0.42f)),
        ];
        (Vector3 position, float size)[] browLine =
        [
            (new(0.013f, 1.6745f, 0.0925f), 0.0012f),
            (new(0.02f, 1.6785f, 0.0925f), 0.003f),
            (new(0.034f, 1.6825f, 0.0865f), 0.0026f),
            (new(0.05f, 1.677f, 0.0715f), 0.0008f),
        ];
        var positions = new List<Vector3>();
        var normals = new List<Vector3>();
        var colors = new List<Color>();
        var weights = new List<BoneWeight>();
        var triangles = new List<int>();
        foreach (int side in (int[])[1, -1])
        {
            AddBall(side);
            AddBrow(side);
        }
        var mesh = new Mesh
        {
            name = "Eyes",
            vertices = [.. positions],
            normals = [.. normals],
            colors = [.. colors],
            boneWeights = [.. weights],
            bindposes = Skeleton.BindPoses,
            triangles = [.. triangles],
        };
        mesh.RecalculateBounds();
        return mesh;

        void AddBall(int side)
        {
            Vector3 center = new(HeadShape.Eye.x * side, HeadShape.Eye.y, HeadShape.Eye.z);
            // Triangles need indices into the whole mesh, so the offset is taken before this ball
            // adds vertices.
            int first = positions.Count;
            // Colors are interpolated between rings. Two rings of equal color keep an area
            // uniform, and a small step, such as 11 to 13 degrees, gives a narrow border. The
            // vertices of ring 0 coincide at the center of the pupil.
            for (int ring = 0; ring < rings.Length; ring++)
            for (int i = 0; i < sides; i++)
            {
                // The right rotation applies first: it tilts the direction away from the pupil,
                // then the left one turns it around the forward axis. The result has length one
                // and also serves as the normal.
                Vector3 direction =
                    Quaternion.Euler(0f, 0f, 360f * i / sides) * Quaternion.Euler(0f, rings[ring].angle, 0f) * Vector3.forward;
                AddVertex(center + direction * HeadShape.EyeRadius, direction, rings[ring].color, side > 0 ? "EyeR" : "EyeL");
                if (ring == 0)
                    continue;
                // The modulo closes the ring. With 14 sides, the last vertex of ring 1 has a =
                // first + 27 and b = first + 14.
                int a = first + ring * sides + i,
                    b = first + ring * sides + (i + 1) % sides;
                triangles.AddRange([a, b - sides, a - sides, a, b, b - sides]);
            }
        }

        void AddBrow(int side)
        {
            int first = positions.Count;
            for (int i = 0; i < browLine.Length; i++)
            for (int corner = 0; corner < 4; corner++)
            {
                Vector3 direction = Quaternion.Euler(90f * corner, 0f, 0f) * Vector3.up;
                // The corners form a diamond around the brow line: top, front, bottom and back.
                // The size sets its half height, while its half depth stays 0.0028.
                Vector3 position = browLine[i].position + Vector3.Scale(direction, new(0f, browLine[i].size, 0.0028f));
                AddVertex(new(position.x * side, position.y, position.z), (direction + Vector3.forward).normalized, brow, "Head");
                if (i == 0)
                    continue;
                int a = first + i * 4 + corner,
                    b = first + i * 4 + (corner + 1) % 4;
                // Mirroring x reverses the winding, so the left brow needs the opposite vertex
                // order. The balls are only shifted, not mirrored, and use one order.
                triangles.AddRange(side < 0 ? [a, b, b - 4, a, b - 4, a - 4] : [a, b - 4, b, a, a - 4, b - 4]);
            }
        }

        void AddVertex(Vector3 position, Vector3 normal, Color color, string bone)
        {
            positions.Add(HeadShape.ToCharacter(position));
            normals.Add(normal);
            colors.Add(color.linear);
            weights.Add(new() { weight0 = 1f, boneIndex0 = Skeleton.Find(bone) });
        }
    }
}

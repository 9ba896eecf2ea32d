namespace NimbraRenderer;

/// <summary>Creates triangles between the cross sections of a road, each of which has two vertices.</summary>
public static class MeshRoadUtil
{
    public static int[] getStandardMeshTriangles(int numCrossSections, bool isCircle)
    {
        if (numCrossSections < 2)
            return [];
        var triangles = new TriangleSet(isCircle ? 2 * numCrossSections : 2 * numCrossSections - 2);
        int last = 2 * numCrossSections - 2;
        for (int left = 0; left < last; left += 2)
            triangles.pushTriangles(left, left + 2, left + 3, left + 1);
        if (isCircle)
            triangles.pushTriangles(last, 0, 1, last + 1);
        return triangles.getTrianglePoints();
    }

    public sealed class TriangleSet(int numTriangles)
    {
        readonly int[] trianglePoints = new int[3 * numTriangles];
        int currentTriangle;

        /// <summary>Adds the two triangles of a quad. The vertices are given in order around the quad.</summary>
        public void pushTriangles(int vertA, int vertB, int vertC, int vertD)
        {
            ReadOnlySpan<int> indices = [vertA, vertB, vertC, vertC, vertD, vertA];
            indices.CopyTo(trianglePoints.AsSpan(3 * currentTriangle));
            currentTriangle += 2;
        }

        public int[] getTrianglePoints() => trianglePoints;
    }
}

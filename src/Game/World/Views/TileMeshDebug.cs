using Engine;

/// <summary>Shows the cells of a tile mesh as a grid of markers on the ground, for whoever works on the game.</summary>
public sealed class TileMeshDebug : Component
{
    static readonly Color free = new(99f / 255f, 99f / 255f, 99f / 255f, 50f / 255f);
    static readonly Color taken = new(1f, 0f, 0f, 50f / 255f);

    readonly List<List<SceneObject>> textObjects = [];
    int width;
    int height;

    /// <summary>What each marker is a copy of. It has the pictures "sprite" and "sprite_num" below it.</summary>
    public SceneObject? textObject;

    /// <summary>The digits, from 0 on.</summary>
    public List<Sprite> sprites = [];

    /// <param name="x">How many columns there are.</param>
    /// <param name="y">How many rows there are.</param>
    public void Init(int x, int y, float cellSize)
    {
        foreach (SceneObject marker in textObjects.SelectMany(row => row))
            Destroy(marker);
        textObjects.Clear();
        (width, height) = (x, y);
        var flat = Quaternion.Euler(90f, 0f, 0f);
        for (int i = 0; i < height; i++)
        {
            var row = new List<SceneObject>(width);
            for (int j = 0; j < width; j++)
                row.Add(Instantiate(textObject!, new Vector3(j * cellSize, 0f, i * cellSize), flat, transform));
            textObjects.Add(row);
        }
    }

    /// <summary>Shows the value of each cell: red where something is, and a digit where there is one for it.</summary>
    public void SetData(int[] data)
    {
        for (int i = 0; i < height; i++)
        for (int j = 0; j < width; j++)
        {
            int value = data[j + i * width];
            Transform marker = textObjects[i][j].transform;
            Markers.Sprite(marker, "sprite").color = value < 1 ? free : taken;
            if (value >= 0 && value < sprites.Count)
                Markers.Sprite(marker, "sprite_num").sprite = sprites[value];
        }
    }
}

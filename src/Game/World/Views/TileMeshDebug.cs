using Engine;

/// <summary>Shows the cells of a tile mesh as a grid of markers on the ground. Used by developers.</summary>
public sealed class TileMeshDebug : Component
{
    static readonly Color freeColor = new(99f / 255f, 99f / 255f, 99f / 255f, 50f / 255f);
    static readonly Color occupiedColor = new(1f, 0f, 0f, 50f / 255f);

    readonly List<List<SceneObject>> textObjects = [];
    int width;
    int height;

    /// <summary>The object from which markers are copied. It has the children "sprite" and "sprite_num" with sprites.</summary>
    public SceneObject? textObject;

    /// <summary>The sprites of the digits, starting with 0.</summary>
    public List<Sprite> sprites = [];

    /// <summary>Creates the markers.</summary>
    /// <param name="x">The number of columns.</param>
    /// <param name="y">The number of rows.</param>
    public void Init(int x, int y, float cellSize)
    {
        foreach (SceneObject marker in textObjects.SelectMany(row => row))
            Destroy(marker);
        textObjects.Clear();
        (width, height) = (x, y);
        var rotation = Quaternion.Euler(90f, 0f, 0f);
        for (int i = 0; i < height; i++)
        {
            var row = new List<SceneObject>(width);
            for (int j = 0; j < width; j++)
                row.Add(Instantiate(textObject!, new Vector3(j * cellSize, 0f, i * cellSize), rotation, transform));
            textObjects.Add(row);
        }
    }

    /// <summary>
    /// Shows the value of each cell. Occupied cells are red, and the value is shown as a digit if there is a sprite for it.
    /// </summary>
    public void SetData(int[] data)
    {
        for (int i = 0; i < height; i++)
        for (int j = 0; j < width; j++)
        {
            int value = data[j + i * width];
            Transform marker = textObjects[i][j].transform;
            Markers.GetSprite(marker, "sprite").color = value < 1 ? freeColor : occupiedColor;
            if (value >= 0 && value < sprites.Count)
                Markers.GetSprite(marker, "sprite_num").sprite = sprites[value];
        }
    }
}

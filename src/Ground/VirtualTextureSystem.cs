using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Gives what a piece of ground is painted with, or null for what the request says; where that lies in a file, null as long as it is not
/// here. Runs on the worker.
/// </summary>
/// <param name="x">The corner of the page, in level 0 pages.</param>
/// <param name="decalRenderInfo">What lies on that piece, in the order in which it is painted.</param>
public delegate MatFileData? LoadMaterialDelegate(int x, int z, int mipLevel, out ItemRenderInfo[]? decalRenderInfo);

/// <summary>Gives the exported heights of a piece of ground, or null as long as they are not here. Runs on the worker.</summary>
/// <param name="x">The corner of the page, in level 0 pages.</param>
public delegate HeightData? LoadHeightDelegate(int x, int z, int mipLevel);

/// <summary>
/// Ground that is painted once and then read as one texture, of which only the pages that the camera needs exist. It belongs
/// to the worker while <see cref="m_Updated"/> is false, and to the main thread while it is true.
/// </summary>
public sealed class VirtualTextureSystem
{
    /// <summary>So many tiles can be painted in a frame without anybody noticing.</summary>
    public const int MaxRequestDataPerFrame = 8;

    readonly List<VirtualTextureSpace> spaces = [];
    readonly List<RVTRequest?[]?> requests = [];
    volatile bool m_bRefreshing;

    /// <summary>The worker has nothing in hand.</summary>
    public volatile bool m_Updated = true;

    /// <summary>Main thread: what the worker has found out is for another view, or for less ground, than the camera has now.</summary>
    public bool IsBehind { get; set; }

    /// <summary>The ground may be drawn from the tiles.</summary>
    public volatile bool m_EnableRVT;

    /// <summary>Nobody wants tiles for now. What needs no painter goes on.</summary>
    public volatile bool IsWithoutTiles;

    /// <summary>Main thread: the main camera's pictures are made by somebody who paints tiles.</summary>
    public bool HasPainter { get; set; } = true;
    public volatile bool m_ExitThread;

    /// <summary>The corner of the ground's square (x and z) as its shader knows it, and 1 / its size twice. Set before the spaces are made.</summary>
    public Vector4 PackedVTOriginUniform;

    /// <summary>For the volumes: requests that are good until the end of <see cref="Update"/>.</summary>
    public FrameRVTRequestPool FrameRequests { get; } = new();

    /// <summary>Adds a space. Its number is that of the spaces before it.</summary>
    public int CreateVirtualTexture(
        RVTPararms rvtParams,
        LoadHeightDelegate? loadHeightCallback,
        LoadMaterialDelegate? loadMatCallback
    )
    {
        var origin = new Vector2(PackedVTOriginUniform.x, PackedVTOriginUniform.y);
        spaces.Add(new(rvtParams, new(rvtParams, origin, loadHeightCallback, loadMatCallback)));
        requests.Add(null);
        return spaces.Count - 1;
    }

    public int SpaceCount() => spaces.Count;

    public VirtualTextureSpace GetSpace(int spaceID) => spaces[spaceID];

    /// <summary>Main thread: the ground of the active scene. The graphics device keeps nothing of any other.</summary>
    public static VirtualTextureSystem? InUse { get; set; }

    /// <summary>Main thread: the cameras that show the ground.</summary>
    public Onlookers Onlookers { get; } = new();

    /// <summary>The ground has a shape to be drawn with, as far as its heights have come.</summary>
    public bool HasHeights => InUse == this && spaces.Exists(static space => space.Tiles.ContentWorldHeight);

    /// <summary>Worker: the pages that are seen now, up to the first empty entry.</summary>
    public void SetRequestData(int spaceID, RVTRequest?[] requestData) => requests[spaceID] ??= requestData;

    /// <summary>Worker: finds room for the pages that are missing, the coarsest first.</summary>
    public void Update(int frameCount)
    {
        if (m_bRefreshing)
        {
            m_bRefreshing = false;
            spaces.ForEach(static space => space.ForgetAll());
        }
        for (int i = 0; i < spaces.Count; i++)
        {
            if (requests[i] is { } seen)
                spaces[i].Serve(seen, frameCount);
            requests[i] = null;
        }
        FrameRequests.Free();
    }

    /// <summary>What the last update has found still has to come to the graphics device.</summary>
    public bool PendingData() => HasPending(ofPainter: false) || !IsWithoutTiles && HasPending(ofPainter: true);

    /// <summary>Some of it has to be painted.</summary>
    public bool HasTilesToPaint() => !IsWithoutTiles && HasPending(ofPainter: true);

    /// <summary>Main thread, while the worker has nothing in hand: what nobody will paint is looked for anew when somebody does.</summary>
    public void DropTilesToPaint()
    {
        foreach (VirtualTextureSpace space in spaces)
            if (!space.Tiles.IsCopied && !space.Tiles.UploadTiles.IsEmpty)
                space.ForgetAll();
    }

    /// <summary>Worker: has the pages of a rectangle painted anew, because other ground is there or lies on it.</summary>
    /// <param name="x">In level 0 pages, as the width and the height.</param>
    public void UnmapPages(int spaceID, int x, int z, int width, int height) => spaces[spaceID].Forget(new(x, z, width, height));

    /// <summary>The next update begins anew.</summary>
    public bool IsRefreshing => m_bRefreshing;

    /// <summary>Has everything painted anew.</summary>
    public void Refresh() => m_bRefreshing = true;

    /// <summary>Gives the textures back. The worker must have nothing in hand.</summary>
    public void Dispose()
    {
        // A camera that goes on drawing would ask for them again.
        if (InUse == this)
            InUse = null;
        // Whoever draws the ground next tells.
        HasPainter = true;
        // If the ground is seen again, all of it is missing, wherever the camera stands.
        Refresh();
        spaces.ForEach(static space => space.Dispose());
    }

    bool HasPending(bool ofPainter)
    {
        foreach (VirtualTextureSpace space in spaces)
            if (space.Tiles.IsCopied != ofPainter && space.PendingData)
                return true;
        return false;
    }
}

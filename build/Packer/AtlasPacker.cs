/*
 * Turns PNG content files into generated ones: a texture and a JSON asset with image rectangles
 * for each directory, then one list across the directories. CreateAtlases selects and groups the
 * files, Combine decodes a group and places it in a square texture, Copy transfers the pixels, and
 * Write serializes each result and registers its path. CreateAtlases is an iterator, so this work
 * and its exceptions happen while the caller enumerates it.
 */
using Ambrix.AssetBundles;
using Engine;
using Engine.Rendering;

namespace Packer;

/// <summary>
/// Packs the images of each directory directly below a directory named "atlases" into a texture atlas, which reduces draw
/// calls. Also writes a list that contains the atlas of each image. The single images remain available.
/// </summary>
static class AtlasPacker
{
    const string AtlasDirectory = "/atlases/";

    const int MinSize = 64;
    const int MaxSize = 8192;

    /// <summary>
    /// The width in pixels of the border around each image. It repeats the outermost pixels, because filtering also reads
    /// texels next to the image.
    /// </summary>
    const int Border = 1;

    public static IEnumerable<ContentFile> CreateAtlases(IEnumerable<ContentFile> files)
    {
        var information = new AtlasInformationCollection();
        var directories = new Dictionary<string, string>();
        foreach (var atlas in files.Where(IsInAtlas).GroupBy(file => Path.GetDirectoryName(file.Path)!))
        {
            string name = Path.GetFileName(atlas.Key);
            // Only the last directory name identifies an atlas, so Assets/a/atlases/icons and
            // Assets/b/atlases/icons would both become icons.texture and icons.json.
            if (!directories.TryAdd(name, atlas.Key))
                throw new InvalidDataException(
                    $"{directories[name]} and {atlas.Key} need different names, which become the names of the atlases."
                );
            ContentFile[] images = [.. atlas];
            var entries = new List<SpriteAtlas.Entry>();
            Texture2D texture = Combine(images, entries);
            // The texture must go through Write before the SpriteAtlas below, whose serialization
            // needs the registered texture path.
            yield return Write($"{name}.texture", texture);
            yield return Write($"{name}.json", new SpriteAtlas(texture, entries) { name = name });
            foreach (ContentFile image in images)
                information.Add(
                    new()
                    {
                        path = image.Path,
                        sprite = GetName(image),
                        atlas = name,
                    }
                );
        }
        if (information.info_list is not null)
            yield return Write(Path.GetFileName(Config.atlasInformationCollectionPath), information);
    }

    /// <summary>
    /// For Assets/atlases/ui/a.png, the text up to the second-last slash is Assets/atlases/, which
    /// matches. Assets/atlases/ui/old/a.png yields Assets/atlases/ui/ and is left out.
    /// </summary>
    static bool IsInAtlas(ContentFile file)
    {
        int directoryEnd = file.Path.LastIndexOf('/');
        return file.Path.EndsWith(".png", StringComparison.OrdinalIgnoreCase)
            && file.Path.LastIndexOf('/', directoryEnd - 1) is > 0 and var parentEnd
            && file.Path[..(parentEnd + 1)].EndsWith(AtlasDirectory, StringComparison.Ordinal);
    }

    static string GetName(ContentFile file) => Path.GetFileNameWithoutExtension(file.Path);

    static ContentFile Write(string name, Engine.Object asset)
    {
        var file = new ContentFile($"{Config.atlasFolder}/{name}", StoredFile.Write(asset));
        // Register the path, because the atlas refers to its texture by path.
        AssetFormats.Written(file.Path, asset);
        return file;
    }

    static Texture2D Combine(ContentFile[] images, List<SpriteAtlas.Entry> entries)
    {
        // Place tall images first: this wastes the least space.
        var decoded = images
            .Select(file =>
                (
                    Name: GetName(file),
                    Pixels: ImageFile.Decode(file.Content) ?? throw new InvalidDataException($"Cannot decode {file.Path}")
                )
            )
            .OrderByDescending(image => image.Pixels.Height)
            .ToArray();
        // Each size starts with a new, empty tree. The border takes space too: a single 64×64
        // image needs 66×66 pixels, so it gets a 128×128 texture.
        for (int size = MinSize; size <= MaxSize; size *= 2)
        {
            var root = new AtlasNode(0, 0, size, size);
            var positions = decoded
                .Select(image => root.Allocate(image.Pixels.Width + 2 * Border, image.Pixels.Height + 2 * Border))
                .ToArray();
            // A null is an image that found no place. No entry has been added at this point, so a
            // failed size leaves nothing behind in the caller's list.
            if (positions.Contains(null))
                continue;
            var texture = new Texture2D(size, size) { wrapMode = TextureWrapMode.Clamp };
            for (int i = 0; i < decoded.Length; i++)
            {
                var (x, y) = positions[i]!.Value;
                Copy(decoded[i].Pixels, texture, x, y);
                // The rectangle excludes the border: a 30×20 image placed at (0, 0) occupies 32×22
                // pixels and gets the rectangle (1, 1, 30, 20).
                Rect rect = new(x + Border, y + Border, decoded[i].Pixels.Width, decoded[i].Pixels.Height);
                entries.Add(new() { name = decoded[i].Name, rect = rect });
            }
            return texture;
        }
        throw new InvalidDataException($"The images of the atlas for {images[0].Path} do not fit into {MaxSize}² pixels.");
    }

    static void Copy(ImageFile.Image image, Texture2D texture, int left, int bottom)
    {
        int width = image.Width + 2 * Border;
        var row = new byte[width * 4];
        for (int y = 0; y < image.Height + 2 * Border; y++)
        {
            // This is the index of the row's first pixel, not a row number. Clamping repeats the
            // edge: with a height of 3, y from 0 to 4 reads rows 0, 0, 1, 2, 2. Columns are
            // clamped likewise, which also fills the corners.
            int sourceRow = Math.Clamp(y - Border, 0, image.Height - 1) * image.Width;
            for (int x = 0; x < width; x++)
                image.Texels.AsSpan((sourceRow + Math.Clamp(x - Border, 0, image.Width - 1)) * 4, 4).CopyTo(row.AsSpan(x * 4));
            texture.WriteRawTextureData(new(left, bottom + y, width, 1), row);
        }
    }
}

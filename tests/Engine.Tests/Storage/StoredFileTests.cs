/*
 * Checks the JSON form of scene objects and assets in both directions. StoredFile.Write turns an
 * object into bytes, and Load passes text through AssetFormats as "test.json", the name with which
 * problem messages then begin. Faulty input must not stop a load: each problem is reported and
 * fetched with TakeProblem, and the remaining values are still read. The sample types supply
 * initial values that show what a file left out.
 */
using System.Text;
using Engine;

namespace EngineTests.Storage;

public class StoredFileTests : EngineTest
{
    static SceneObject Load(string json) =>
        (SceneObject)AssetFormats.Load("test.json", Encoding.UTF8.GetBytes(json), typeof(SceneObject))!;

    static string ToText(byte[] file) => Encoding.UTF8.GetString(file);

    [Fact]
    public void StoredObjectsAreReadAsWritten()
    {
        var root = new SceneObject("root") { tag = "Effect", layer = LayerMask.NameToLayer("UI") };
        var child = new SceneObject("child", active: false);
        child.transform.SetParent(root.transform);
        child.transform.localPosition = new(1f, 2.5f, 0.1f);
        Everything everything = root.AddComponent<Everything>();
        everything.number = 12;
        everything.maxValue = 1e20f;
        everything.text = "Grüße, \"Welt\"";
        everything.mood = Mood.Wild;
        everything.place = new(1f, 2f, 3f);
        everything.rotation = Quaternion.Euler(10f, 20f, 30f);
        everything.color = new(0.1f, 0.2f, 3f, 0.5f);
        everything.layers = LayerMask.GetMask("UI", "Terrain");
        everything.curve = AnimationCurve.EaseInOut(0f, 1f, 2f, 5f);
        everything.entry.below = [new() { key = "below" }];
        everything.span.to = 4f;
        everything.entries = [new() { count = 1 }, new()];
        everything.numbers = [1f, float.NegativeInfinity];
        // Values up to here differ from the initial ones, so that losing one in the file would
        // show.
        everything.set = [5, 6];
        everything.target = child;
        everything.other = child.AddComponent<Everything>();
        // The two components refer to each other, so references must be stored as such and not by
        // nesting the objects.
        everything.other.other = everything;
        everything.path = [child.transform, null];
        everything.onChange.listeners.Add(new() { target = child, method = "SetActive" });
        // These rules come from no content file, so they have no path to store and must be written
        // in place.
        everything.rules = new() { name = "local", gravity = 1.6f };
        everything.Secret = 1L << 60;
        everything.Rate = 0.25;
        everything.passing = 99;
        everything.enabled = false;
        child.AddComponent<Mapped>().map["a"] = 1;

        byte[] file = StoredFile.Write(root);
        Everything loaded = Load(ToText(file)).GetComponent<Everything>()!;
        // Writing the loaded copy must give the same text. This alone would miss a value dropped
        // by both writes, so single values are compared below.
        Assert.Equal(ToText(file), ToText(StoredFile.Write(loaded.sceneObject)));

        SceneObject loadedChild = loaded.transform.GetChild(0).sceneObject;
        Assert.Equal(("root", "Effect", 1), (loaded.name, loaded.tag, loaded.sceneObject.layer));
        Assert.False(loadedChild.activeSelf);
        Assert.Equal(new(1f, 2.5f, 0.1f), loadedChild.transform.localPosition);
        Assert.Equal(("Grüße, \"Welt\"", 1e20f, 1L << 60, 0.25), (loaded.text, loaded.maxValue, loaded.Secret, loaded.Rate));
        Assert.Equal(everything.rotation, loaded.rotation);
        Assert.Equal(everything.layers, loaded.layers);
        // The middle of an ease from 1 to 5 over the times 0 to 2 is 3.
        Assert.Equal(3f, loaded.curve.Evaluate(1f), 1e-5f);
        Assert.Equal(("owner's", "below"), (loaded.entry.key, loaded.entry.below![0].key));
        Assert.Same(loadedChild, loaded.target);
        Assert.Same(loadedChild.GetComponent<Everything>(), loaded.other);
        Assert.Same(loaded, loaded.other!.other);
        Assert.Equal([loadedChild.transform, null], loaded.path);
        Assert.Same(loadedChild, loaded.onChange.listeners[0].target);
        Assert.Equal((1.6f, 1), (loaded.rules!.gravity, loaded.rules.loads));
        // The value 99 was not stored, so the loaded object has its initial 1.
        Assert.Equal((1, false), (loaded.passing, loaded.enabled));
        Assert.Equal(1, loadedChild.GetComponent<Mapped>()!.map["a"]);
    }

    /// <summary>
    /// A value must be written if it differs from the initial value of its owner, even if it is the default of its type.
    /// </summary>
    [Fact]
    public void TypeDefaultsOverrideInitialValuesOfOwner()
    {
        Everything everything = new SceneObject("o").AddComponent<Everything>();
        // With nothing changed, the owner's label must come back exactly once.
        Assert.Equal("owner's", Reload().labels.all.Single());
        everything.entry.key = "none";
        everything.span.from = 0f;
        everything.curve = new();
        everything.labels.all = [];
        // List elements have no initial value from the owner. The first has from = 2 by its
        // constructor, so the 0 of the second must be written.
        everything.spans = [new(), new() { from = 0f }];

        Everything loaded = Reload();
        Assert.Equal(("none", 0f, 0), (loaded.entry.key, loaded.span.from, loaded.curve.length));
        Assert.Empty(loaded.labels.all);
        Assert.Equal(everything.spans, loaded.spans);

        // Writes the object as it is at the time of the call, so it can be used before and after
        // the changes.
        Everything Reload() => Load(ToText(StoredFile.Write(everything.sceneObject))).GetComponent<Everything>()!;
    }

    [Fact]
    public void FileOnlyNeedsValuesThatDiffer()
    {
        SceneObject o = Load(
            """
            {
                // Angles are in degrees. Trailing commas are allowed.
                "name": "lamp",
                "transform": { "rotation": [0, 90, 0] },
                "components": [{ "EngineTests.Storage.Everything": { "entry": { "count": 1 }, "mood": 1, "layers": ["UI"], } }]
            }
            """
        );
        // A turn of 90 degrees around y takes forward from +z to +x.
        AssertNear(Vector3.right, o.transform.forward);
        Everything everything = o.GetComponent<Everything>()!;
        // The entry is read into the object that the owner created: count changes from 7 to 1,
        // while the key stays "owner's".
        Assert.Equal(("owner's", 1), (everything.entry.key, everything.entry.count));
        // A layer mask has one bit per layer: UI is layer 1, so the mask is 2.
        Assert.Equal((Mood.Wild, 2), (everything.mood, (int)everything.layers));
        Assert.Equal("default", everything.text);
    }

    /// <summary>
    /// Puts many kinds of mistakes into one file. Each message must give the path of objects,
    /// component and field down to the list index, and values after a mistake must still arrive.
    /// </summary>
    [Fact]
    public void ErrorsNameLocationAndOtherValuesLoad()
    {
        SceneObject o = Load(
            """
            {
                "name": "town",
                "layer": "Nowhere",
                "tag": null,
                "children": [
                    5,
                    {
                        "name": "lamp",
                        "components": [
                            { "No.Such.Type": { "a": 1 } },
                            { "No.Such.Type": { "a": 1 } },
                            { "EngineTests.Storage.Entry": {} },
                            {
                                "EngineTests.Storage.Everything": {
                                    "number": "many",
                                    "entries": [{ "count": 2 }, { "count": [] }],
                                    "place": [1, 2],
                                    "target": "#nobody",
                                    "gone": 1,
                                    "entries": null,
                                    "rules": "rules/missing.json",
                                    "text": "read"
                                }
                            }
                        ]
                    }
                ]
            }
            """
        );
        // TakeProblem hands out one message at a time, so these assertions must follow the order
        // of the mistakes in the file.
        Assert.Equal("test.json, town: layer: there is no layer \"Nowhere\"", TakeProblem());
        Assert.Equal("test.json, town: tag: null is not a valid string", TakeProblem());
        Assert.Equal("test.json, town: 5 is not a scene object", TakeProblem());
        // The unknown type occurs twice in the file but is reported once; the next message is
        // already about Entry.
        Assert.Contains("there is no type No.Such.Type", TakeProblem());
        Assert.Contains("EngineTests.Storage.Entry is not a Component", TakeProblem());
        const string Location = "test.json, town/lamp, EngineTests.Storage.Everything, ";
        Assert.Equal(Location + "number: \"many\" is not a valid Int32", TakeProblem());
        Assert.Equal(Location + "entries[1].count: [] is not a valid Int32", TakeProblem());
        Assert.Equal(Location + "place: [1, 2] should be a list of 3 numbers: x, y, z", TakeProblem());
        Assert.Equal(Location + "target: no object of the file has the id \"nobody\"", TakeProblem());
        Assert.StartsWith(Location + "gone: ", TakeProblem());
        Assert.Equal("test.json, town/lamp, EngineTests.Storage.Everything: entries cannot be null", TakeProblem());
        Assert.Equal(Location + "rules: there is no Rules at \"rules/missing.json\" in the content", TakeProblem());

        Everything everything = o.GetComponentInChildren<Everything>(includeInactive: true)!;
        // Rejected values leave the initial ones in place: number stays 3 and the second count 7.
        // The later null for entries does not remove the list read before.
        Assert.Equal((3, "read", 7), (everything.number, everything.text, everything.entries[1].count));
    }

    /// <summary>
    /// The colon after "text" is missing, which ends the reading. The message gives the line and
    /// the last field read, and what was read up to there is kept.
    /// </summary>
    [Fact]
    public void InvalidJsonLoadsEverythingBeforeError()
    {
        SceneObject o = Load(
            """
            {
                "name": "town",
                "children": [
                    { "name": "lamp", "components": [{ "EngineTests.Storage.Everything": { "number": 4, "text" "x" } }] },
                    { "name": "lost" }
            """
        );
        Assert.StartsWith("test.json, line 4, town/lamp, at number: ", TakeProblem());
        Assert.Equal(4, o.transform.Find("lamp")!.GetComponent<Everything>()!.number);
    }

    [Fact]
    public void WrongEncodingLosesOnlyInvalidCharacters()
    {
        // Latin-1 writes ü as the single byte FC, which is invalid in UTF-8. The line break before
        // it shows that lines are counted.
        byte[] text = Encoding.Latin1.GetBytes("{\n\"name\": \"Brücke\", \"tag\": \"Effect\" }");
        var bridge = (SceneObject)AssetFormats.Load("bridge.json", text, typeof(SceneObject))!;
        Assert.StartsWith("bridge.json, line 2: the text is not in UTF-8", TakeProblem());
        Assert.Equal(("Br\uFFFDcke", "Effect"), (bridge.name, bridge.tag));
    }

    [Fact]
    public void AssetCanContainNestedAssets()
    {
        byte[] text = Encoding.UTF8.GetBytes(
            """
            { "EngineTests.Storage.Rules": { "parent": { "EngineTests.Storage.Rules": { "gravity": 2 }, "name": "moon" } } }
            """
        );
        var rules = (Rules)AssetFormats.Load("rules/earth.json", text, typeof(SettingsAsset))!;
        // The outer asset has no name in the text and takes that of its file, while the nested one
        // states its own. Gravity keeps its initial 9.81.
        Assert.Equal(("earth", 9.81f, 1), (rules.name, rules.gravity, rules.loads));
        Assert.Equal(("moon", 2f), (rules.parent!.name, rules.parent.gravity));
        Assert.Null(AssetFormats.Load("rules/earth.json", text, typeof(SceneObject)));

        // Assets that reference each other are written once each.
        rules.parent.parent = rules;
        var loaded = (Rules)AssetFormats.Load("x.json", StoredFile.Write(rules), typeof(Rules))!;
        Assert.Same(loaded, loaded.parent!.parent);
    }
}

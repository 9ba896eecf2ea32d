using Ambrix.AssetBundles;

// Changes the two stores of a folder without end, until somebody kills it: StoreWriter FOLDER SEED
// Each change is announced on standard output before it begins and ends with the line "done". The files that become members
// lie in FOLDER/sources and are named 0, 1, 2, ...
string folder = args[0];
var random = new Random(int.Parse(args[1]));
string[] sources = Directory.GetFiles(Path.Combine(folder, "sources"));
using var output = Console.OpenStandardOutput();

Say("opening");
WritableStore[] stores =
[
    new PackedFile(Path.Combine(folder, "first")),
    new VirtualFileSystem(Path.Combine(folder, "second"), Path.Combine(folder, "second.npk")),
];
Say("open");
while (true)
{
    int store = random.Next(stores.Length);
    string name = $"member{random.Next(12)}";
    if (random.Next(4) > 0 || !stores[store].Contains(name))
    {
        string source = random.Next(sources.Length).ToString();
        Say($"{store} {name} {source}");
        if (stores[store].AddFile(name, Path.Combine(folder, "sources", source)) < 0)
            throw new InvalidOperationException("not added");
    }
    else
    {
        Say($"{store} {name} -");
        stores[store].RemoveFile(name);
    }
    Say("done");
}

void Say(string line) => output.Write(System.Text.Encoding.ASCII.GetBytes(line + "\n"));

using System.IO.Compression;
using Interpreter.CApi;
using Interpreter.Runtime;
using Tests;
using Tests.Scripts;

namespace Interpreter.Tests.Runtime;

public sealed class StandardLibraryTests : IDisposable
{
    readonly TempFolder folder = new();

    public void Dispose() => folder.Dispose();

    [Fact]
    public void AMissingDamagedOrForeignArchiveIsMadeAgain() =>
        Python.Run(() =>
        {
            var library = new StandardLibrary(PythonInstallation.Find(), folder.Path);
            library.Ensure();
            Assert.Equal($"python3{PythonLibrary.Version.Minor}.zip", Path.GetFileName(library.Archive));
            byte[] whole = File.ReadAllBytes(library.Archive);
            using (ZipArchive archive = ZipFile.OpenRead(library.Archive))
                Assert.NotNull(archive.GetEntry("encodings/__init__.py"));

            DateTime untouched = File.GetLastWriteTimeUtc(library.Archive).AddDays(-1);
            File.SetLastWriteTimeUtc(library.Archive, untouched);
            library.Ensure();
            Assert.Equal(untouched, File.GetLastWriteTimeUtc(library.Archive));

            string seal = library.Archive + ".sha256";
            foreach (
                Action harm in (Action[])
                    [
                        () => File.Delete(library.Archive),
                        () => File.WriteAllBytes(library.Archive, whole[..^1]),
                        () => File.WriteAllText(seal, File.ReadAllText(seal).Replace("3.", "4.")),
                    ]
            )
            {
                harm();
                library.Ensure();
                Assert.Equal(whole, File.ReadAllBytes(library.Archive));
            }
            Assert.Equal(2, Directory.GetFiles(folder.Path).Length);
        });

    [Fact]
    public void ALibraryThatCannotBeMadeIsOneSentence() =>
        Python.Run(() =>
        {
            string file = folder["file"];
            File.WriteAllText(file, "");
            PythonLibraryException fault = Assert.Throws<PythonLibraryException>(
                new StandardLibrary(PythonInstallation.Find(), file).Ensure
            );
            Assert.StartsWith($"Cannot write Python's standard library to {file}", fault.Message);
        });
}

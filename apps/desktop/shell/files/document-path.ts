// Files that are safe to open with a double click, as their programs only show them.
// Agents and other people send files: whatever is not known to be a document only
// shows in its folder.

const DOCUMENT_EXTENSIONS = new Set(
  (
    ".pdf .epub .txt .text .md .markdown .log .rtf .csv .tsv .json .xml .yaml .yml .ics .vcf " +
    ".doc .docx .dotx .odt .pages .xls .xlsx .xltx .ods .numbers .ppt .pptx .potx .ppsx .odp .key " +
    ".html .htm .png .jpg .jpeg .gif .webp .avif .heic .bmp .tif .tiff .svg .ico .psd " +
    ".mp3 .m4a .aac .wav .flac .ogg .oga .opus .mp4 .m4v .mov .webm .mkv .avi .ogv " +
    ".glb .gltf .obj .stl .ttf .otf .eml .msg .zip .tar .gz .tgz .bz2 .xz .7z .rar"
  ).split(" "),
);

export function isDocumentPath(path: string): boolean {
  // Windows opens "setup.exe. " as it opens "setup.exe".
  const name = (path.split(/[/\\]/).at(-1) ?? "").replace(/(?<![. ])[. ]+$/, "");
  const dot = name.lastIndexOf(".");
  return dot > 0 && DOCUMENT_EXTENSIONS.has(name.slice(dot).toLowerCase());
}

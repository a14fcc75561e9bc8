// The texts that a Windows metafile draws, each in the font that is selected then.

import type { FontNeed } from "../../fonts/stand-in-fonts.ts";
import { decodeCharsetText } from "./charsets.ts";
import { readLogFont, type WmfFont } from "./log-font.ts";
import { WmfObjectTable } from "./object-table.ts";
import { type WmfCursor, WmfRecordType, wmfRecords } from "./records.ts";
import { textOptions } from "./text-painter.ts";

export function wmfFontNeeds(bytes: Uint8Array): FontNeed[] {
  const characters = new Map<string, Set<string>>();
  const objects = new WmfObjectTable<WmfFont | "other">();
  let font: WmfFont | undefined;
  const add = (text: Uint8Array) => {
    if (!font) return;
    const decoded = decodeCharsetText(text, font.charset, font.face, () => false);
    if (decoded.problem !== undefined) return;
    const known = characters.get(font.face) ?? new Set<string>();
    characters.set(font.face, known);
    for (const unit of decoded.units) known.add(unit.text);
  };
  for (const { type, parameters } of wmfRecords(bytes)) {
    switch (type) {
      case WmfRecordType.CREATEFONTINDIRECT:
        objects.add(readLogFont(parameters.bytes(parameters.size)));
        break;
      case WmfRecordType.CREATEPALETTE:
      case WmfRecordType.CREATEPATTERNBRUSH:
      case WmfRecordType.DIBCREATEPATTERNBRUSH:
      case WmfRecordType.CREATEPENINDIRECT:
      case WmfRecordType.CREATEBRUSHINDIRECT:
      case WmfRecordType.CREATEREGION:
        objects.add("other");
        break;
      case WmfRecordType.SELECTOBJECT: {
        const object = objects.get(parameters.u16());
        if (object && object !== "other") font = object;
        break;
      }
      case WmfRecordType.DELETEOBJECT:
        objects.remove(parameters.u16());
        break;
      case WmfRecordType.TEXTOUT:
        add(parameters.bytes(parameters.u16()));
        break;
      case WmfRecordType.EXTTEXTOUT:
        add(extendedText(parameters));
        break;
    }
  }
  return Array.from(characters, ([family, text]) => ({
    families: [family],
    text: [...text].join(""),
  }));
}

function extendedText(parameters: WmfCursor): Uint8Array {
  parameters.skip(4);
  const length = parameters.u16();
  const hasRect = (parameters.u16() & (textOptions.opaque | textOptions.clipped)) !== 0;
  if (hasRect) parameters.skip(8);
  return parameters.bytes(length);
}

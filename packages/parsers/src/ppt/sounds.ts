// Sounds that shapes play. A shape names an object of the deck, which names one of its sounds.

import { StreamBytes } from "../compound/stream-bytes.ts";
import { PptRecord, pptType } from "./ppt-records.ts";

/** Files of sounds, by the object that shapes name. */
export function readSounds(document: PptRecord): ReadonlyMap<number, Uint8Array> {
  const files = new Map<string, Uint8Array>();
  for (const stored of document.inside(pptType.soundList)?.all(pptType.sound) ?? []) {
    const sound = new PptRecord(stored);
    const data = sound.find(pptType.soundData)?.data;
    if (data) files.set(sound.text(2) ?? "", data);
  }
  const sounds = new Map<number, Uint8Array>();
  for (const stored of document.inside(pptType.linkList)?.all(pptType.soundObject) ?? []) {
    const object = new PptRecord(stored);
    const [id, sound] = [pptType.mediaFacts, pptType.soundFacts].map((facts) =>
      new StreamBytes(object.find(facts)?.data ?? new Uint8Array()).long(0),
    );
    const file = files.get(String(sound));
    if (file) sounds.set(id!, file);
  }
  return sounds;
}

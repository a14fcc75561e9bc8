// The records of a .ppt. They have the same headers as those of its drawings, which lie
// among them.

import { type ArtRecord, artRecords } from "../office-art/art-records.ts";

export const pptType = {
  document: 1000,
  documentFacts: 1001,
  slide: 1006,
  slideFacts: 1007,
  notes: 1008,
  environment: 1010,
  listedSlide: 1011,
  showFacts: 1017,
  linkList: 1033,
  drawingGroup: 1035,
  drawing: 1036,
  documentLists: 2000,
  fontList: 2005,
  soundList: 2020,
  sound: 2022,
  soundData: 2023,
  colorScheme: 2032,
  bulletPictures: 2040,
  bulletPicture: 2041,
  embeddedObject: 3009,
  placeholder: 3011,
  textPlace: 3998,
  textHeader: 3999,
  letters: 4000,
  textRuns: 4001,
  masterStyle: 4003,
  ruler: 4006,
  narrowLetters: 4008,
  usualLanguage: 4009,
  languages: 4010,
  addedBullets: 4012,
  masterBullets: 4013,
  outlineBullets: 4014,
  outlineBulletsHeader: 4015,
  font: 4023,
  fontFile: 4024,
  text: 4026,
  linkFacts: 4051,
  link: 4055,
  slideNumber: 4056,
  footers: 4057,
  footerFacts: 4058,
  textLink: 4063,
  recoloring: 4071,
  slideList: 4080,
  linkedAction: 4082,
  actionFacts: 4083,
  edit: 4085,
  date: 4087,
  anyDate: 4088,
  footer: 4090,
  mediaFacts: 4100,
  soundObject: 4111,
  soundFacts: 4115,
  tags: 5000,
  namedTag: 5002,
  tagData: 5003,
  places: 6002,
  comment: 12000,
  commentFacts: 12001,
} as const;

export class PptRecord {
  readonly children: readonly ArtRecord[];

  readonly record: ArtRecord;

  constructor(record: ArtRecord) {
    this.record = record;
    this.children = [...artRecords(record.data)];
  }

  find(type: number, instance?: number): ArtRecord | undefined {
    return this.children.find(
      (child) => child.type === type && (instance === undefined || child.instance === instance),
    );
  }

  all(type: number): readonly ArtRecord[] {
    return this.children.filter((child) => child.type === type);
  }

  /** A record that holds others. */
  inside(type: number, instance?: number): PptRecord | undefined {
    const found = this.find(type, instance);
    return found && new PptRecord(found);
  }

  /** A stored text; several of a record differ by their instance. */
  text(instance: number): string | undefined {
    const found = this.find(pptType.text, instance);
    return found && utf16.decode(found.data);
  }
}

const utf16 = new TextDecoder("utf-16le");

/** What a later version of the program has added to a record, under its name. */
export function taggedData(record: PptRecord | undefined, name: string): PptRecord | undefined {
  const tags = record?.inside(pptType.tags)?.all(pptType.namedTag) ?? [];
  return tags
    .map((tag) => new PptRecord(tag))
    .find((tag) => tag.text(0) === name)
    ?.inside(pptType.tagData);
}

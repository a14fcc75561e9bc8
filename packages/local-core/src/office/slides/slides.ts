// A presentation: a cover, and slides of a title and its points, with notes for whoever
// speaks.

import { coreProperties, escapeXml, officePackage, type Part, type Relation } from "../package.ts";
import {
  listRunsRightToLeft,
  runsRightToLeft,
  type TextLanguage,
  textLanguage,
  type Writing,
} from "../text-language.ts";
import {
  boxes,
  emu,
  notesFrame,
  notesXml,
  numberField,
  page,
  placeholder,
  sizes,
  slideFrame,
  slideNames,
  slidePrefix,
  treeRoot,
} from "./slide-frame.ts";
import {
  cutTitle,
  type LineSurroundings,
  lineText,
  lineXml,
  type SlideLine,
  type SlidePage,
  sideXml,
  slidePages,
  titleSize,
} from "./slide-text.ts";

/**
 * The title stands on the cover and goes into the file's properties with the author. The two
 * fields for languages serve textLanguage alone.
 */
export interface Deck extends Writing {
  readonly subtitle: string;
  readonly slides: readonly Slide[];
}

/**
 * One of these becomes as many drawn slides as its lines need.
 */
interface Slide {
  readonly title: string;
  readonly lines: readonly SlideLine[];
  readonly notes?: string;
}

/**
 * A slide that is ready to be stored. Its links are in the order of their relation ids: the first
 * belongs to "link1". Notes of "" mean that it gets no notes page.
 */
interface DrawnSlide {
  readonly xml: string;
  readonly layout: 1 | 2;
  readonly links: readonly string[];
  readonly notes: string;
}

/**
 * Draws all slides first, because their count, order and notes decide what the main part lists. A
 * slide's place in that array gives its file name, its relation and its id, so the cover is always
 * slide1.
 */
export function presentation(deck: Deck): Uint8Array {
  // Titles are enough to tell the language by its letters; the points aren't looked at.
  const text = deck.slides.map(({ title }) => title).join(" ");
  const language = textLanguage(deck.language, `${deck.title} ${text}`, deck.personLanguages);
  const drawn = [
    coverSlide(deck, language),
    ...deck.slides.flatMap((slide) => drawnSlides(slide, language)),
  ];
  // One answer for three places: the list of masters, its relation and the parts of notesFrame.
  // They have to agree, since each notes page refers to that master.
  const hasNotes = drawn.some(({ notes }) => notes !== "");
  // Slide ids may not be lower than 256. The third slide gets id 258 and "slide3", which must also
  // be the id of its relation below.
  const ids = drawn.map((_, index) => `<p:sldId id="${256 + index}" r:id="slide${index + 1}"/>`);
  const notesMaster = '<p:notesMasterIdLst><p:notesMasterId r:id="notes"/></p:notesMasterIdLst>';
  return officePackage(
    [
      {
        path: "ppt/presentation.xml",
        contentType: `${slidePrefix}.presentation.main+xml`,
        xml: `<p:presentation ${slideNames}${language.isRightToLeft ? ' rtl="1"' : ""}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="master"/></p:sldMasterIdLst>${hasNotes ? notesMaster : ""}<p:sldIdLst>${ids.join("")}</p:sldIdLst><p:sldSz cx="${emu(page.width)}" cy="${emu(page.height)}"/><p:notesSz cx="${emu(7.5)}" cy="${emu(10)}"/></p:presentation>`,
        relations: [
          { id: "master", type: "slideMaster", target: "slideMasters/slideMaster1.xml" },
          ...(hasNotes
            ? [{ id: "notes", type: "notesMaster", target: "notesMasters/notesMaster1.xml" }]
            : []),
          ...drawn.map((_, index) => ({
            id: `slide${index + 1}`,
            type: "slide",
            target: `slides/slide${index + 1}.xml`,
          })),
        ],
      },
      ...drawn.flatMap((slide, index) => slideParts(slide, index + 1, language.tag)),
      ...slideFrame(language),
      ...(hasNotes ? notesFrame(language) : []),
    ],
    coreProperties(deck.title, deck.author),
  );
}

/**
 * The slide and its notes page refer to each other, so both carry the same number. Slides without
 * notes leave gaps among the numbers of the notes pages.
 */
function slideParts(slide: DrawnSlide, number: number, tag: string): Part[] {
  const { xml, layout, links, notes } = slide;
  const ownNotes: Part = {
    path: `ppt/notesSlides/notesSlide${number}.xml`,
    contentType: `${slidePrefix}.notesSlide+xml`,
    xml: notesXml(notes, tag),
    relations: [
      { id: "rId1", type: "notesMaster", target: "../notesMasters/notesMaster1.xml" },
      { id: "rId2", type: "slide", target: `../slides/slide${number}.xml` },
    ],
  };
  // The XML of the slide already names "link1", "link2" and so on, hence the links must keep the
  // order in which drawnSlide gathered them.
  const relations: Relation[] = [
    { id: "layout", type: "slideLayout", target: `../slideLayouts/slideLayout${layout}.xml` },
    ...links.map((target, index) => ({
      id: `link${index + 1}`,
      type: "hyperlink",
      target,
      isOutside: true,
    })),
    ...(notes === ""
      ? []
      : [{ id: "notes", type: "notesSlide", target: `../notesSlides/notesSlide${number}.xml` }]),
  ];
  return [
    {
      path: `ppt/slides/slide${number}.xml`,
      contentType: `${slidePrefix}.slide+xml`,
      xml,
      relations,
    },
    ...(notes === "" ? [] : [ownNotes]),
  ];
}

/**
 * The shapes go in as they are, so their texts must be escaped before. Later ones lie above
 * earlier ones.
 */
const slideXml = (shapes: readonly string[]) =>
  `<p:sld ${slideNames}><p:cSld><p:spTree>${treeRoot}${shapes.join("")}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>`;

/**
 * A size is in hundredths of a point, and is written only where it differs from the usual one;
 * otherwise the placeholder's own applies. An empty text still gives a paragraph, as a text body
 * must hold one.
 */
function heading(text: string, size: number, usual: number, language: TextLanguage): string {
  const side = sideXml(runsRightToLeft(text, language), language);
  const own = size === usual ? "" : ` sz="${size}"`;
  // A title is one paragraph: "Plans \n for May" becomes "Plans for May".
  const words = escapeXml(text.replace(/\s*\n\s*/g, " "));
  return words === ""
    ? `<a:p><a:endParaRPr lang="${language.tag}"/></a:p>`
    : `<a:p><a:pPr${side}/><a:r><a:rPr lang="${language.tag}"${own}/><a:t>${words}</a:t></a:r></a:p>`;
}

/**
 * A title without words keeps its placeholder, but a blank subtitle gets none. Both may take three
 * lines before their letters shrink.
 */
function coverSlide({ title, subtitle }: Deck, language: TextLanguage): DrawnSlide {
  const size = titleSize(title, sizes.coverTitle, boxes.coverTitle.width, 3);
  const subtitleSize = titleSize(subtitle, sizes.coverSubtitle, boxes.coverSubtitle.width, 3);
  const shapes = [
    placeholder(2, "Title", 'type="ctrTitle"', {
      paragraphs: heading(title, size, sizes.coverTitle, language),
    }),
    ...(subtitle.trim() === ""
      ? []
      : [
          placeholder(3, "Subtitle", 'type="subTitle" idx="1"', {
            paragraphs: heading(subtitle, subtitleSize, sizes.coverSubtitle, language),
          }),
        ]),
  ];
  return { xml: slideXml(shapes), layout: 1, links: [], notes: "" };
}

/**
 * Only what cutTitle leaves over goes below the title. The page count is added after that cut, as
 * in "Costs (2/3)", so it can't be cut off.
 */
function drawnSlides({ title, lines, notes = "" }: Slide, language: TextLanguage): DrawnSlide[] {
  const [shownTitle, rest] = cutTitle(title);
  // Without a mark, this line takes its direction from its own letters and has no say in that of
  // the list.
  const above: SlideLine = { level: 0, mark: "none", runs: [{ text: rest, isBold: true }] };
  const pages = slidePages(rest === "" ? lines : [above, ...lines]);
  return pages.map((shown, index) => {
    const name = pages.length > 1 ? `${shownTitle} (${index + 1}/${pages.length})` : shownTitle;
    // What is to be said belongs where it begins.
    return drawnSlide(name, shown, index === 0 ? notes : "", language);
  });
}

/**
 * Makes one page. A page without lines has just its title and its number.
 */
function drawnSlide(
  title: string,
  { lines, size }: SlidePage,
  notes: string,
  language: TextLanguage,
): DrawnSlide {
  // Filled by linkTo while lineXml writes the points.
  const links: string[] = [];
  // Lines without a mark find their own direction, so they don't count for that of the list.
  const listed = lines.filter(({ mark }) => mark !== "none");
  const around: LineSurroundings = {
    size,
    language,
    isListRightToLeft: listRunsRightToLeft(listed.map(lineText).join(" "), language),
    // The new length that push returns is the number of the link: the first address gives "link1".
    // An address that occurs twice gets two relations.
    linkTo: (address) => `link${links.push(address)}`,
  };
  const points = lines.map((line) => lineXml(line, around)).join("");
  // A title of more than 70 characters, page count included, may fill two lines, which lets it
  // keep larger letters.
  const shownSize = titleSize(title, sizes.title, boxes.title.width, title.length > 70 ? 2 : 1);
  const shapes = [
    placeholder(2, "Title", 'type="title"', {
      paragraphs: heading(title, shownSize, sizes.title, language),
    }),
    ...(points === "" ? [] : [placeholder(3, "Text", 'idx="1"', { paragraphs: points })]),
    placeholder(4, "Slide Number", 'type="sldNum" sz="quarter" idx="12"', {
      paragraphs: numberField,
    }),
  ];
  return { xml: slideXml(shapes), layout: 2, links, notes };
}

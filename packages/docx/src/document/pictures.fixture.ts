// Pictures in text, as documents write them. An inch wide, unless said otherwise.

const inches = (count: number) => Math.round(count * 914400);
/**
 * Extents are in the format's own unit, 914400 to an inch, so half an inch comes out as 457200.
 * The name in `r:embed` has to be the one that `pictureFiles` links, or the picture has no file
 * behind it.
 */
const picture = (widthIn: number, heightIn: number) => `<a:graphic><a:graphicData
  uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic>
  <pic:nvPicPr><pic:cNvPr id="1" name="p"/><pic:cNvPicPr/></pic:nvPicPr>
  <pic:blipFill><a:blip r:embed="image"/></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/>
  <a:ext cx="${inches(widthIn)}" cy="${inches(heightIn)}"/></a:xfrm>
  <a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic>`;
/**
 * The height is given twice, here in the extent and again within `picture`, from the same number,
 * so that the two agree.
 */
export const pictureInText = (heightIn: number) => `<w:r><w:drawing><wp:inline>
  <wp:extent cx="${inches(1)}" cy="${inches(heightIn)}"/><wp:docPr id="1" name="p"/>
  ${picture(1, heightIn)}</wp:inline></w:drawing></w:r>`;
/**
 * The offsets are 0, so the picture stands at the corner of its frame. Only `page` also sets the
 * vertical place: any other frame leaves that at the paragraph. Tests replace `914400` and
 * `"paragraph"` in this markup to get other sizes and places.
 */
export const anchoredPicture = (wrap: string, frame = "column", inCell = true) => `<w:r><w:drawing>
  <wp:anchor distT="0" distB="0" distL="0" distR="0" simplePos="0" relativeHeight="1" behindDoc="0"
    locked="0" layoutInCell="${Number(inCell)}" allowOverlap="1"><wp:simplePos x="0" y="0"/>
  <wp:positionH relativeFrom="${frame}"><wp:posOffset>0</wp:posOffset></wp:positionH>
  <wp:positionV relativeFrom="${frame === "page" ? "page" : "paragraph"}"><wp:posOffset>0</wp:posOffset></wp:positionV>
  <wp:extent cx="${inches(1)}" cy="${inches(1)}"/>${wrap}<wp:docPr id="2" name="q"/>
  ${picture(1, 1)}</wp:anchor></w:drawing></w:r>`;

/** Words in a box that hangs here, and stands so many points from the corner of the page. */
export const anchoredBox = (words: string, atPt = 0, isBehind = false) => `<w:r><w:drawing>
  <wp:anchor relativeHeight="1" behindDoc="${Number(isBehind)}">
  <wp:positionH relativeFrom="page"><wp:posOffset>${12700 * atPt}</wp:posOffset></wp:positionH>
  <wp:positionV relativeFrom="page"><wp:posOffset>${12700 * atPt}</wp:posOffset></wp:positionV>
  <wp:extent cx="${inches(2)}" cy="${inches(1)}"/><wp:wrapNone/><a:graphic><a:graphicData><wps:wsp>
  <wps:spPr><a:prstGeom prst="rect"/></wps:spPr><wps:txbx><w:txbxContent><w:p><w:r><w:t>${words}</w:t></w:r></w:p>
  </w:txbxContent></wps:txbx><wps:bodyPr lIns="0" tIns="0" rIns="0" bIns="0"/></wps:wsp>
  </a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`;

/**
 * To be spread into the parts of a document with such pictures. Eight zero bytes are no image: the
 * markup alone states a size.
 */
export const pictureFiles = {
  links: ["image image image.png"],
  files: { "word/image.png": new Uint8Array(8) },
};

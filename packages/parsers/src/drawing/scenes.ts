// The 3-D look of a shape: the camera and light that show it, and its own depth.

import type { Bevel, Effects3D, Rot3 } from "@orvane/core/models/slide";
import { attribute, child, type XmlElement } from "../xml/xml-element.ts";
import { type ColorContext, opaqueHex, readColor } from "./colours.ts";
import { angleAttribute, emuAttribute, fractionAttribute, oneOf } from "./measures.ts";

type Scene = NonNullable<Effects3D["scene3d"]>;
type Solid = NonNullable<Effects3D["sp3d"]>;

const lightDirections = ["t", "tr", "r", "br", "b", "bl", "l", "tl"] as const;

/** Reads an `a:scene3d`. */
export function readScene(scene: XmlElement): Scene {
  // Camera and light are independent: a missing element leaves its member out, while a present one
  // gets defaults for its preset, rig and direction. Field of view and zoom have no default and
  // stay undefined: fov="2700000" gives 45 degrees and zoom="100000" gives 1.
  const camera = child(scene, "a:camera");
  const light = child(scene, "a:lightRig");
  return {
    ...(camera && {
      camera: {
        prst: attribute(camera, "prst") ?? "orthographicFront",
        rot: readRotation(camera),
        fov: angleAttribute(camera, "fov"),
        zoom: fractionAttribute(camera, "zoom"),
      },
    }),
    ...(light && {
      lightRig: {
        rig: attribute(light, "rig") ?? "threePt",
        dir: oneOf(attribute(light, "dir"), lightDirections) ?? "t",
        rot: readRotation(light),
      },
    }),
  };
}

/**
 * No "a:rot" means undefined, which differs from a rotation of zero. Once the element is there,
 * each missing angle counts as 0: lat="1200000" alone gives 20, 0, 0.
 */
function readRotation(element: XmlElement): Rot3 | undefined {
  const rotation = child(element, "a:rot");
  const angle = (name: string) => angleAttribute(rotation, name) ?? 0;
  return rotation && { lat: angle("lat"), lon: angle("lon"), rev: angle("rev") };
}

/** Reads an `a:sp3d`. */
export function readSolid(solid: XmlElement, context: ColorContext): Solid {
  // An absent or unreadable colour stays undefined instead of getting a default.
  const color = (name: string) => {
    const value = readColor(child(solid, name), context);
    return value && opaqueHex(value);
  };
  return {
    bevelT: readBevel(child(solid, "a:bevelT")),
    bevelB: readBevel(child(solid, "a:bevelB")),
    extrusionH: emuAttribute(solid, "extrusionH"),
    extrusionClr: color("a:extrusionClr"),
    contourW: emuAttribute(solid, "contourW"),
    contourClr: color("a:contourClr"),
    prstMaterial: attribute(solid, "prstMaterial"),
  };
}

/**
 * An element without attributes still makes a bevel: 76,200 EMU, or 6 pt, each way with the
 * "circle" preset. Only a missing element means none.
 */
function readBevel(bevel: XmlElement | undefined): Bevel | undefined {
  return (
    bevel && {
      w: emuAttribute(bevel, "w") ?? 76_200,
      h: emuAttribute(bevel, "h") ?? 76_200,
      prst: attribute(bevel, "prst") ?? "circle",
    }
  );
}

import type { ShapedCluster } from "../shaping/shaping-records.ts";

/** The clusters as those of another text, whose start lies so many characters and points away. */
export function moveClusters<Cluster extends ShapedCluster>(
  clusters: readonly Cluster[],
  by: number,
  byPt = 0,
): Cluster[] {
  return clusters.map((cluster) => ({
    ...cluster,
    range: { start: cluster.range.start + by, end: cluster.range.end + by },
    offsetPt: cluster.offsetPt + byPt,
  }));
}

// The memory that reading a glTF file takes beyond the file itself. A few bytes can ask
// for gigabytes: points without data are all zeros, parts of a buffer are copied each
// time they are named, and strips are written out as triangles with points of their own.

interface Accessor {
  readonly bufferView?: unknown;
  readonly sparse?: unknown;
  readonly count: unknown;
  readonly type: string;
}

interface Primitive {
  readonly mode?: unknown;
  readonly indices?: number;
  readonly attributes?: Readonly<Record<string, number>>;
}

interface Gltf {
  readonly accessors?: readonly Accessor[];
  readonly bufferViews?: readonly { readonly byteLength: unknown }[];
  readonly meshes?: readonly { readonly primitives?: readonly Primitive[] }[];
}

const NUMBER_BYTES = 4;
const STRIP = 5;
const FAN = 6;
const numbersIn: Readonly<Record<string, number>> = {
  SCALAR: 1,
  VEC2: 2,
  VEC3: 3,
  VEC4: 4,
  MAT2: 4,
  MAT3: 9,
  MAT4: 16,
};

/** The answer is the most that it can take, or NaN for a file whose sizes are none. */
export function claimedBytes({ accessors = [], bufferViews = [], meshes = [] }: Gltf): number {
  const copied = bufferViews.map(({ byteLength }) => size(byteLength));
  const made = accessors
    .filter(({ bufferView, sparse }) => bufferView === undefined || sparse)
    .map(accessorBytes);
  const bytesAt = (at: number) => (accessors[at] ? accessorBytes(accessors[at]) : 0);
  const unrolled = meshes
    .flatMap(({ primitives = [] }) => primitives)
    .filter(({ mode }) => mode === STRIP || mode === FAN)
    .flatMap(({ attributes = {}, indices }) => {
      const points = Object.values(attributes).map(bytesAt);
      // Each further corner of a strip is a triangle of three.
      const corners = indices === undefined ? Math.max(0, ...points) : bytesAt(indices);
      return [...points, 3 * corners];
    });
  return [...copied, ...made, ...unrolled].reduce((sum, bytes) => sum + bytes, 0);
}

function accessorBytes({ count, type }: Accessor): number {
  return size(count) * (numbersIn[type] ?? Number.NaN) * NUMBER_BYTES;
}

function size(claimed: unknown): number {
  return typeof claimed === "number" && claimed >= 0 ? claimed : Number.NaN;
}

// Written by scripts/build-unicode-tables.mjs; do not edit.

export const verticalFormPairs =
  "]﹈[﹇』﹄『﹃」﹂「﹁〉﹀〈︿》︾《︽】︼【︻〕︺〔︹}︸{︷)︶(︵_︳–︲—︱‥︰…︙〗︘〖︗?︖!︕;︔:︓。︒、︑,︐！︕（︵）︶，︐：︓；︔？︖［﹇］﹈＿︳｛︷｝︸";

// This worker opens .doc files.

import { DocSource } from "@orvane/parsers/doc/doc-source";
import { serveWordDocument } from "./serve-word-document.ts";

serveWordDocument((bytes, limits) => new DocSource(bytes, limits));

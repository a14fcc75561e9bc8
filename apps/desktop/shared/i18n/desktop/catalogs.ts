// The texts that shell and pages share, in every language of the interface.

import type { MessageCatalogs } from "../messages.ts";
import { desktopEnglish } from "./en.ts";

export const desktopCatalogs: MessageCatalogs = { en: desktopEnglish };

// What our windows show, and what the pages in them may do.

import { randomUUID } from "node:crypto";
import { readConnectPage } from "@orvane/protocol/connect-page";
import { APP_ORIGIN, CARD_ORIGIN } from "@orvane/protocol/origins";
import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import type { WindowHost } from "../../platform/host.ts";
import { fetchElsewhere } from "../artifacts/fetch-elsewhere.ts";
import { ArtifactSandboxPool } from "../artifacts/view-pool.ts";
import type { ViewSite } from "../artifacts/view-site.ts";
import type { CoreHost } from "../core/core-host.ts";
import type { ChosenPictures } from "../files/outside-files.ts";
import { saveFile } from "../files/save-file.ts";
import { installContextMenu } from "../menus/context-menu.ts";
import { appSchemeHandler, MAP_EMBED } from "../schemes/app-scheme.ts";
import { cardSchemeHandler } from "../schemes/card-scheme.ts";
import type { DrawingRoom } from "../schemes/drawing-room.ts";
import type { TrustedUrls } from "../schemes/trusted-urls.ts";
import { shellText } from "../texts.ts";
import type { WindowManager } from "../windows/window-manager.ts";
import { orderCore } from "./ask-core.ts";
import { installNavigationGuards, openGuestLink } from "./navigation-guards.ts";
import { rendererDistDir } from "./places.ts";

export function guardPages(host: WindowHost, core: CoreHost, trusted: TrustedUrls): void {
  installNavigationGuards(host, trusted, (url) => openConnectPage(core, url));
  host.app.onPageCreated((page) => installContextMenu(page, host));
  for (const origin of trusted.origins) {
    host.profile.grant(origin, ["microphone", "clipboardWrite"]);
  }
}

/** The core stands in for the service in use, and asks where to connect an account. */
async function openConnectPage(core: CoreHost, url: string): Promise<boolean> {
  const page = readConnectPage(url);
  if (!page) return false;
  const opened = await orderCore<{ is_ours: boolean }>(core, "connectors.openPage", page);
  return opened?.is_ours !== false;
}

export function serveOwnOrigins(
  { profile }: WindowHost,
  core: CoreHost,
  trusted: TrustedUrls,
  chosenPictures: ChosenPictures,
  drawings: DrawingRoom,
): void {
  const fetchMedia: CoreHost["fetchMedia"] = async (request) =>
    (await chosenPictures.answer(request.mediaPath)) ?? core.fetchMedia(request);
  profile.serve(APP_ORIGIN, appSchemeHandler({ rendererDistDir, trusted, fetchMedia, drawings }));
  profile.serve(CARD_ORIGIN, cardSchemeHandler(core.lookupCardHtml));
  profile.serveElsewhere(fetchElsewhere);
  profile.rewriteHeaders(MAP_EMBED, (headers) => {
    headers.delete("cookie");
    headers.set("referer", `${SERVICE_ORIGIN}/`);
    return headers;
  });
}

export function createViewPool(
  host: WindowHost,
  core: CoreHost,
  windowManager: WindowManager,
  site: ViewSite,
): ArtifactSandboxPool {
  const { app, views, dialogs } = host;
  return new ArtifactSandboxPool({
    views,
    site,
    regionalFormat: () => app.regionalFormat(),
    openLink: (window, guest, url) => void openGuestLink(host, window, guest, url),
    async onDownloadPdf({ window, owner, mediaUrl: url, fileName: suggestedName }) {
      const context = { windowId: windowManager.kernelWindowId(owner), traceId: randomUUID() };
      const result = await saveFile(dialogs, window, suggestedName, (destPath) =>
        core.command(context, "system.downloadAttachment", { url, suggestedName, destPath }),
      );
      if (result.ok || result.error.code === "DOWNLOAD_CANCELLED") return;
      void dialogs.message(window, {
        message: shellText(
          result.error.code === "file_not_written"
            ? "desktop.diagnostics.export_failed_body"
            : "desktop.error.generic",
        ),
        detail: suggestedName,
        buttons: ["OK"],
      });
      throw new Error(result.error.message);
    },
  });
}

// What somebody wrote where they may no longer be: it was never sent, and they can still copy it.

import { LEFT_WORDS, type LeftWords } from "@orvane/protocol/records/left-words";
import { type ReactNode, useState } from "react";
import { LeftText } from "../../conversation/composer/left-text.tsx";
import { useTypedPlaces, useTypedTexts } from "../../data/typed-texts.ts";
import { InlineBanner } from "../../design/banner.tsx";
import { Dialog, DialogContent, DialogHeader } from "../../design/dialog.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/**
 * Returns a list, empty when there are no places, so a caller can spread it among other banners.
 * The fixed key keeps the banner mounted, and its dialog open, while the places change.
 */
export function useLeftWords(): readonly ReactNode[] {
  const places = useTypedPlaces(LEFT_WORDS);
  return places.length > 0 ? [<LeftWordsBanner key="left-words" places={places} />] : [];
}

function LeftWordsBanner({ places }: { readonly places: readonly string[] }) {
  const { t } = useI18n();
  const { read, keep } = useTypedTexts();
  // Lives in the banner, so once no place is left, the dialog and its open state go together with
  // it.
  const [isOpen, setOpen] = useState(false);
  // Each text carries its place along, as the list key and as the address for deleting it. The
  // cast is not checked at run time. Sorting ascends by order, so 3, 1, 2 is shown as 1, 2, 3.
  const texts = places
    .map((place) => ({ place, ...(read(place) as LeftWords) }))
    .toSorted((left, right) => left.order - right.order);
  return (
    <>
      <InlineBanner
        tone="warning"
        actionLabel={t("desktop.shell.left_words_action")}
        onAction={() => setOpen(true)}
      >
        {t("desktop.shell.left_words")}
      </InlineBanner>
      <Dialog open={isOpen} onOpenChange={setOpen}>
        <DialogContent>
          <DialogHeader
            title={t("desktop.shell.left_words")}
            description={t("desktop.shell.left_words_hint")}
          />
          <ul className="flex max-h-[50vh] flex-col gap-3 overflow-y-auto">
            {texts.map(({ place, ...text }) => (
              <li key={place}>
                <LeftText {...text} onDelete={() => keep(place, {})} />
              </li>
            ))}
          </ul>
        </DialogContent>
      </Dialog>
    </>
  );
}

// What somebody wrote where they may no longer be: it was never sent, and they can still copy it.

import { LEFT_WORDS, type LeftWords } from "@orvane/protocol/records/left-words";
import { type ReactNode, useState } from "react";
import { useTypedPlaces, useTypedTexts } from "../../data/typed-texts.ts";
import { InlineBanner } from "../../design/banner.tsx";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { Dialog, DialogContent, DialogHeader } from "../../design/dialog.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export function useLeftWords(): readonly ReactNode[] {
  const places = useTypedPlaces(LEFT_WORDS);
  return places.length > 0 ? [<LeftWordsBanner key="left-words" places={places} />] : [];
}

function LeftWordsBanner({ places }: { readonly places: readonly string[] }) {
  const { t } = useI18n();
  const { read, keep } = useTypedTexts();
  const [isOpen, setOpen] = useState(false);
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
              <LeftText key={place} {...text} onDelete={() => keep(place, {})} />
            ))}
          </ul>
        </DialogContent>
      </Dialog>
    </>
  );
}

type LeftTextProps = Omit<LeftWords, "order"> & { readonly onDelete: () => void };

function LeftText({ words, where, onDelete }: LeftTextProps) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  return (
    <li className="rounded-lg border p-3">
      {where && <p className="mb-1 text-muted-foreground text-xs">{where}</p>}
      <p className="wrap-anywhere select-text whitespace-pre-wrap">{words}</p>
      <div className="mt-2 flex gap-2">
        <Button size="sm" variant="outline" onClick={() => void copy(words)}>
          {t(copied ? "desktop.preview.copied" : "desktop.message.copy")}
        </Button>
        <Button size="sm" variant="ghost" onClick={onDelete}>
          {t("settings.threads.action_delete")}
        </Button>
      </div>
    </li>
  );
}

// Browsers hand a folder out as a file, too, which nobody can read.

import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** Leaves folders out of what was dropped or pasted, and tells their names. */
export function useWithoutFolders(): (data: DataTransfer, files: readonly File[]) => File[] {
  const { t } = useI18n();
  const toast = useToast();
  return ({ items }, files) => {
    const folders = [...items].flatMap((item) => {
      const entry = item.webkitGetAsEntry();
      return entry?.isDirectory ? [entry.name] : [];
    });
    if (folders.length > 0)
      toast.error(t("settings.threads.attachment_folder"), { description: folders.join(", ") });
    return files.filter(({ name }) => !folders.includes(name));
  };
}

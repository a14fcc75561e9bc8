import { useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useToast } from "../../design/toast.tsx";

/** People do something else while a file comes, so what fails later names it. */
export function useDownload(): (url: string, suggestedName: string) => void {
  const toast = useToast();
  const { execute } = useCoreCommand("system.downloadAttachment", { shownHere: true });
  return useLatest(async (url, suggestedName) => {
    const result = await execute({ url, suggestedName });
    if (!result.ok && result.problem) toast.error(result.problem, { description: suggestedName });
  });
}

import { useCoreQuery } from "../../data/hooks.ts";

/** What voice input can do in a workspace; nothing until that is known. */
export function useSpeechCapabilities(workspaceId: string) {
  const { data } = useCoreQuery(["network", `speech:${workspaceId}`], "speech.getCapabilities", {
    workspaceId,
  });
  return data;
}

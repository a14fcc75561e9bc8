import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { workspaceAnswers } from "../../dev/workspace-answers.ts";

let remove = () => undefined as unknown;
afterEach(() => void remove());

test("An agent whose computer was disconnected is led to another, not told to wait", async () => {
  const fern = {
    id: "g1",
    callsign: "Fern",
    avatar: null,
    runtime_kind: "local",
    local_runtime_id: "gone",
    local_agent_driver: "pilot",
    model: "small",
    archived_at: null,
    can: { edit: true, talk: true },
  };
  const other = { id: "c2", name: "Studio", state: "online", capabilities: { agents: [] } };
  remove = showApplication(
    new CoreDouble({
      ...workspaceAnswers(),
      "agents.get": { agents: [fern] },
      "api.request": ({ path }: { path: string }) =>
        path === "/api/app/computers" ? { computers: [other] } : {},
    }),
  );
  const notice = page.getByRole("status").filter({ hasText: "currently unavailable" });
  await expect.element(notice).toHaveTextContent(/was disconnected. Choose one in its profile/);
  await expect.element(notice.getByRole("button", { name: "Edit profile" })).toBeVisible();
});

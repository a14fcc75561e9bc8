/*
 * Joins the core's update state with the stored reminder and a clock, so that views can tell
 * whether an update is put off or stale.
 */
import type { UpdateState } from "@orvane/protocol/records/updates";
import { useCallback, useEffect, useState } from "react";
import { useCoreQuery } from "../../data/hooks.ts";
import { ensureUpdateReminder, putUpdateOff, readUpdateReminder } from "./reminder.ts";

const LOOK_AGAIN_MS = 15 * 60_000;

export function useUpdateState(): UpdateState | undefined {
  return useCoreQuery(["updater"], "system.getUpdateState", {}).data;
}

/** The reminder of the downloaded version, and a clock that lets it run out. */
export function useUpdateReminder(state: UpdateState | undefined) {
  const version = state?.status === "downloaded" ? state.available_version : null;
  const [now, setNow] = useState(Date.now);
  const [reminder, setReminder] = useState(() => readUpdateReminder(version));
  // A put-off runs out without any event from the updater, so the time is read again every 15
  // minutes and whenever the user may have come back. Each look also reads the stored record
  // afresh, which brings in a put-off made through another use of this hook.
  useEffect(() => {
    if (!version) {
      setReminder(null);
      return undefined;
    }
    const look = () => {
      const time = Date.now();
      setNow(time);
      setReminder(ensureUpdateReminder(version, time));
    };
    look();
    const timer = setInterval(look, LOOK_AGAIN_MS);
    addEventListener("focus", look);
    document.addEventListener("visibilitychange", look);
    return () => {
      clearInterval(timer);
      removeEventListener("focus", look);
      document.removeEventListener("visibilitychange", look);
    };
  }, [version]);
  const putOff = useCallback(() => {
    if (!version) return;
    const time = Date.now();
    setNow(time);
    setReminder(putUpdateOff(version, time));
  }, [version]);
  return { version, now, reminder, putOff };
}

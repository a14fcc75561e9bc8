// Where things are in the application: for whoever asks without a model, and for models that are asked.

import { say } from "./spoken/spoken.ts";

export function ways(locale: string, atService: boolean): string {
  const told = [
    say(locale, atService ? "way.invite_service" : "way.invite_here"),
    say(locale, "way.looks"),
    say(locale, "way.accounts"),
    say(locale, atService ? "way.computers_service" : "way.computers_here"),
    say(locale, "reminder.where"),
    say(locale, "way.agents"),
    say(locale, "way.profile"),
    say(locale, "way.mention"),
    say(locale, "way.search"),
  ];
  return told.map((way) => `- ${way}`).join("\n");
}

export const placeGuide = (atService: boolean): string =>
  `# This place\n\nPeople ask you how things are done here. Send them there with these links, and name no other menus or buttons:\n\n${ways("en", atService)}`;

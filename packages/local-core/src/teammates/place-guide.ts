// Where things are in the application, for whoever is asked how something is done here. Written
// answers say the same.

import { say } from "./spoken/spoken.ts";

export function placeGuide(atService: boolean): string {
  const ways = [
    say("en", atService ? "way.invite_service" : "way.invite_here"),
    say("en", "way.looks"),
    say("en", "way.search"),
    "Accounts of other services are connected under [Connectors](/app?settings=connectors).",
    atService
      ? "Computers are connected under [Space computers](/app?settings=computers)."
      : "What teammates may do on this computer is set under [My computer](/app?settings=my-computer).",
    "What is planned stands under [Scheduled jobs](/app/scheduled), where it can be changed and stopped.",
    "More teammates are under [Explore agents](/app/agent-marketplace).",
    "Each teammate has a profile, where its model, its instructions, its memory and its monthly limit are.",
    "In a group, write **@** and a name, and that one answers.",
  ];
  return `# This place\n\nPeople ask you how things are done here. Send them there with these links, and name no other menus or buttons:\n\n${ways.map((way) => `- ${way}`).join("\n")}`;
}

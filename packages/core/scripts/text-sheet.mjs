// Draws a sheet of text in every direction, and tells which families are installed:
//   node packages/core/scripts/text-sheet.mjs FILE.png ["Family, Family"]
// Without a file the page stays open at the address that is printed, with a field to
// type families into.

import { servePage, withPage } from "./served-page.mjs";

const [file, families] = process.argv.slice(2);
const served = await servePage("/scripts/text-sheet/index.html");
if (families) served.address.searchParams.set("families", families);

if (file) {
  const sharp = { viewport: { width: 1000, height: 900 }, deviceScaleFactor: 2 };
  await withPage(served, sharp, async (page) => {
    await page.waitForSelector("[data-ready]");
    await page.screenshot({ path: file, fullPage: true });
    console.log(await page.innerText("#families"));
  });
} else {
  console.log(served.address.href);
}

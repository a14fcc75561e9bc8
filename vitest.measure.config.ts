/*
 * Narrows one project of the main config to a single test file, in production mode.
 */
import { defineConfig } from "vitest/config";
import config from "./vitest.config.ts";
const pageProject = (config as any).test.projects[1];
/**
 * Both spreads come first, so what follows them wins.
 */
export default defineConfig({ ...pageProject, mode: "production", define: {"process.env.NODE_ENV": '"production"'}, test: { ...pageProject.test, include: ["apps/desktop/renderer/conversation/reading.page.test.ts"] } });

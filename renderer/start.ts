/*
 * Starts restoring lost changes, and hands over the app only after that.
 */
import { restoreLostChanges } from "./core/lasting-storage";
import { loadStudio } from "./studio/start-up/load-studio";

const restored = restoreLostChanges();
void loadStudio(async () => {
  const app = await import("./app");
  await restored;
  return app;
});

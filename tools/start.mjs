import { command } from "./command.mjs";

command(async (args) => {
  const { portFrom } = await import("./ports.mjs");
  const { installPackages } = await import("./packages.mjs");
  const { serveStudio } = await import("./serve/studio.mjs");
  const port = portFrom(args);

  // Take the ports first, so that users don't wait for a build that can't be served.
  const studio = await serveStudio({ port });
  const simulated = await serveStudio({ port: port + 1, firstPort: port, simulated: true });

  await installPackages({ toServe: true });
  const { buildStudio } = await import("./builds.mjs");
  await buildStudio({ toServe: true });

  console.log(`
Orvanta Studio is ready.

  With your own devices   ${studio.url}
  With simulated devices  ${simulated.url}

Open it in Chrome, Edge or another Chromium browser. Ctrl+C stops it.`);
});

/*
 * Installs the packages, then starts two Vite servers in one process: real devices on the first
 * port, simulated ones on the next.
 */
import { command } from "./command.mjs";

command(async (args) => {
  const { portFrom, portTaken } = await import("./ports.mjs");
  const { installPackages, ROOT } = await import("./packages.mjs");
  const first = portFrom(args);
  await installPackages();
  const { QUIET } = await import("./run-tool.mjs");
  Object.assign(process.env, QUIET);
  // Vite is one of the installed packages, so a static import at the top would fail before they
  // exist.
  const { createServer } = await import("vite");

  /** Starts a server. The configuration reads from the environment whether to simulate devices. */
  async function serve(port, simulated) {
    // Both servers share this variable, so the calls of serve must be awaited one after the other.
    process.env.STUDIO_SIMULATED = simulated;
    const server = await createServer({
      configFile: `${ROOT}/vite.config.ts`,
      cacheDir: `${ROOT}/node_modules/.vite${simulated && "-simulated"}`,
      server: { port },
    });
    try {
      await server.listen();
    } catch (error) {
      if (!/already in use/.test(error.message)) throw error;
      throw portTaken(port, { first, command: "npm run dev" });
    }
    return server.resolvedUrls.local[0];
  }

  console.log(`
  With your own devices   ${await serve(first, "")}
  With simulated devices  ${await serve(first + 1, "yes")}
`);
});

import { command, Stop } from "./command.mjs";

command(async (args) => {
  const { portFrom } = await import("./ports.mjs");
  const { installPackages, ROOT } = await import("./packages.mjs");
  const { QUIET } = await import("./run-tool.mjs");
  const port = portFrom(args);
  await installPackages();
  Object.assign(process.env, QUIET);
  const { createServer } = await import("vite");
  const server = await createServer({ configFile: `${ROOT}/vite.config.ts`, server: { port } });
  try {
    await server.listen();
  } catch (error) {
    await server.close();
    throw /already in use/.test(error.message)
      ? new Stop(`Port ${port} is taken. Choose another one, for example: npm run dev -- --port 5000`)
      : error;
  }
  server.printUrls();
});

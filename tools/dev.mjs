import { command, Stop } from "./command.mjs";

command(async (args) => {
  const { portFrom } = await import("./ports.mjs");
  const { installPackages, ROOT } = await import("./packages.mjs");
  const port = portFrom(args);
  await installPackages();
  process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING ??= "true";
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

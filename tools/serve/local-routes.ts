import type { Plugin } from "vite";
import { publicConfig } from "./public-config.mjs";

/** Answers the page's requests to its own server, on the development server too. */
export function localRoutes(): Plugin {
  return {
    name: "studio-local-routes",
    configureServer({ middlewares }) {
      middlewares.use("/api/public-config", (_request, response) => {
        const { type, body } = publicConfig();
        response.setHeader("Content-Type", type).end(body);
      });
    },
  };
}

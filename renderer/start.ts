import { loadStudio } from "./studio/start-up/load-studio";

void loadStudio(() => import("./app"));

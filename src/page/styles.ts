// Each sheet beside a view is part of the page from the start, whenever the code of its view is loaded. The ground's sheet must come
// first, since the first to name the layers gives them their order: a plain import would stand behind those of the patterns.
import.meta.glob('./css/index.css', { eager: true });
import.meta.glob(['./kit/**/*.css', './tvl/**/*.css', './view/**/*.css'], { eager: true });

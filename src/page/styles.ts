import './css/index.css';

// Each sheet beside a view is part of the page from the start, whenever the code of its view is loaded.
import.meta.glob(['./kit/**/*.css', './tvl/**/*.css', './view/**/*.css'], { eager: true });

<!DOCTYPE html><html><head><meta charset="utf-8"><title>包包 - 米兰站</title></head><body>
<a href="/mobile/product.jsp?id=8802&">手机版</a>
<div class='detail' productName='经典款链条包/黑'><div id='imgDivs'><ul><li><a href='//img.milanzhanbag.com/a.jpg!s60'><img src='//img.milanzhanbag.com/a.jpg!s60'></a></li><li><a href='//img.milanzhanbag.com/b.jpg!s60'></a></li><li><a href='//img.milanzhanbag.com/a.jpg!s80'></a></li></ul></div></div>
<div class='richContent'><div><img src='//img.milanzhanbag.com/d1.jpg'></div><img src='/upload/d2.jpg'></div></body></html>
